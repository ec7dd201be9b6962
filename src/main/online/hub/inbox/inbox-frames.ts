// Reads the two frames with which the hub steers the inbox streams. Null refuses a frame.
import * as v from 'valibot';
import { clipChars } from '../../../../shared/base/clean-text';
import { wholeNumber } from '../../../../shared/base/schema-rules';
import {
  INBOX_ACK_STATUSES,
  INBOX_EPOCH_PATTERN,
  INBOX_LIMITS,
  InboxAckFrameSchema,
  type InboxAckStatus,
  type InboxWatchEntry,
  InboxWatchEntrySchema,
  InboxWatchFrameSchema,
} from '../../../../shared/online/hub-frames';

const ENTRIES_LOOKED_AT = 64;
const SeqSchema = wholeNumber(1, INBOX_LIMITS.seqMax);

/** `until` ends the lease, in the hub's time. */
export type InboxWatchFrame = { v: 1; type: 'inbox_watch'; watch: InboxWatchEntry[]; until: string };

export type InboxAckFrame = {
  v: 1;
  type: 'inbox_ack';
  account: string;
  epoch: string | null;
  seq: number | null;
  status: InboxAckStatus;
  retry_after_ms: number | null;
  message: string | null;
};

export function parseInboxWatchFrame(raw: unknown): InboxWatchFrame | null {
  const read = v.safeParse(InboxWatchFrameSchema, raw);
  if (!read.success) return null;
  const watch: InboxWatchEntry[] = [];
  for (const element of read.output.watch.slice(0, ENTRIES_LOOKED_AT)) {
    const entry = v.safeParse(InboxWatchEntrySchema, element);
    if (entry.success && !watch.some(({ account }) => account === entry.output.account)) watch.push(entry.output);
  }
  return { ...read.output, watch: watch.slice(0, INBOX_LIMITS.maxWatch) };
}

export function parseInboxAckFrame(raw: unknown): InboxAckFrame | null {
  const read = v.safeParse(InboxAckFrameSchema, raw);
  if (!read.success) return null;
  const { account, epoch, seq, retry_after_ms, message } = read.output;
  const status = INBOX_ACK_STATUSES.find((known) => known === read.output.status);
  if (!status) return null;
  return {
    v: 1,
    type: 'inbox_ack',
    account,
    epoch: typeof epoch === 'string' && INBOX_EPOCH_PATTERN.test(epoch) ? epoch : null,
    seq: v.is(SeqSchema, seq) ? seq : null,
    status,
    retry_after_ms: status === 'rate_limited' ? resolvePauseMs(retry_after_ms) : null,
    message:
      status === 'invalid' && typeof message === 'string' ? clipChars(message, INBOX_LIMITS.ackMessageMaxChars) : null,
  };
}

function resolvePauseMs(asked: unknown): number {
  const { retryAfterMinMs, retryAfterMaxMs, retryAfterDefaultMs } = INBOX_LIMITS;
  if (typeof asked !== 'number' || !Number.isFinite(asked)) return retryAfterDefaultMs;
  return Math.min(retryAfterMaxMs, Math.max(retryAfterMinMs, Math.round(asked)));
}
