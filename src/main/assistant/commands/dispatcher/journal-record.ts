// One record of the command journal, and what can be saved of a damaged one.
import * as v from 'valibot';
import { sanitizeAutomationDiag } from '../../../../shared/assistant/automation-diag';
import type { CommandOutcome } from '../../../../shared/assistant/hub-command';
import { isRecord, UUID_PATTERN } from '../../../../shared/base/identifiers';
import { matching } from '../../../../shared/base/schema-rules';

const TOMBSTONE_SESSION = 'unknown';
const TOMBSTONE_TTL_MS = 86_400_000;
const COMMAND_ID_IN_TEXT = /"commandId"\s*:\s*"([0-9a-fA-F]{8}(?:-[0-9a-fA-F]{4}){3}-[0-9a-fA-F]{12})"/g;

export type CommandJournalRecord = {
  readonly commandId: string;
  /** While "running" a page may be touched. */
  readonly state: 'queued' | 'running' | 'done';
  /** The run of the application that wrote it. */
  readonly sessionId: string;
  /** Kept until the hub has acknowledged it. */
  readonly result?: CommandOutcome;
  readonly resultAcked: boolean;
  /** By the hub's clock. */
  readonly expiresAt: string;
  readonly receivedAt: string;
};

const text = (min: number, max: number) => v.pipe(v.string(), v.minLength(min), v.maxLength(max));
const time = text(0, 64);
const commandId = v.pipe(matching(UUID_PATTERN), v.toLowerCase());
const diag = v.optional(
  v.pipe(
    v.unknown(),
    v.transform((raw) => sanitizeAutomationDiag(raw) ?? undefined),
  ),
);

const OutcomeSchema = v.variant('ok', [
  v.object({ ok: v.literal(true), result: v.unknown(), diag }),
  v.object({
    ok: v.literal(false),
    error: v.object({ code: text(1, 64), message: text(0, 2_048), retry_at: v.optional(time) }),
    diag,
  }),
]);

const RecordSchema = v.object({
  commandId,
  state: v.picklist(['queued', 'running', 'done']),
  sessionId: text(1, 128),
  result: v.optional(OutcomeSchema),
  resultAcked: v.boolean(),
  expiresAt: time,
  receivedAt: time,
});

export const JournalFileSchema = v.object({ v: v.literal(1), records: v.array(v.unknown()) });

export function parseJournalRecord(raw: unknown): CommandJournalRecord | null {
  const read = v.safeParse(RecordSchema, raw);
  return read.success ? read.output : null;
}

/** For a damaged record that still names its command: it looks left running by another run, so it is never run. */
export function tombstoneOf(raw: unknown, nowMs: number): CommandJournalRecord | null {
  if (!isRecord(raw) || !v.is(commandId, raw['commandId'])) return null;
  return {
    commandId: raw['commandId'].toLowerCase(),
    state: 'running',
    sessionId: TOMBSTONE_SESSION,
    resultAcked: false,
    expiresAt: v.is(time, raw['expiresAt']) ? raw['expiresAt'] : new Date(nowMs + TOMBSTONE_TTL_MS).toISOString(),
    receivedAt: new Date(nowMs).toISOString(),
  };
}

/** The ids that can still be read in a damaged file. */
export function salvageCommandIds(damaged: string) {
  const ids = new Set([...damaged.matchAll(COMMAND_ID_IN_TEXT)].map(([, id]) => id!.toLowerCase()));
  return ids.size === 0 ? null : { v: 1, records: [...ids].map((id) => ({ commandId: id })) };
}
