// Frames of the hub link that more than one feature reads or writes: the inbox stream, announced updates with their
// answers, and the word that another computer has synced.
//
// The hub may add fields at any time, so its frames are read leniently. Our own frames are checked strictly.
import * as v from 'valibot';
import { DateTimeSchema } from '../base/date-time';
import {
  APP_VERSION_PATTERN,
  codePointLength,
  HUB_NAME_PATTERN,
  isPrintableText,
  LOWER_UUID_PATTERN,
  UUID_PATTERN,
} from '../base/identifiers';
import { crossRule, frameProblems, hasRepeats, matching, wholeNumber } from '../base/schema-rules';

export const INBOX_LIMITS = {
  /** The hub cuts the connection at a larger frame. */
  maxFrameBytes: 65_536,
  maxChats: 50,
  maxRemoved: 50,
  maxOrder: 50,
  chatMaxChars: 256,
  previewMaxChars: 280,
  timeMaxChars: 64,
  unreadMax: 1_000_000,
  seqMax: 2_147_483_647,
  maxWatch: 8,
  /** Watching goes on for so long after the hub's lease has ended, in case its renewal is late. */
  untilGraceMs: 5_000,
  /** Changes of one service wait this long for others to travel with. */
  coalesceMs: 120,
  maxFramesPerSecPerService: 5,
  maxFramesPerSecPerDevice: 10,
  snapshotMinGapMs: 2_000,
  safetySnapshotMs: 120_000,
  /** How often a watched chat list is read: fast while it changes, and for a while after. */
  pollFastMs: 400,
  pollFastWindowMs: 10_000,
  pollSlowMs: 1_500,
  retryAfterMinMs: 100,
  retryAfterMaxMs: 10_000,
  retryAfterDefaultMs: 1_000,
  ackMessageMaxChars: 200,
  syncChangedDebounceMs: 2_000,
} as const;

export const INBOX_CHAT_ID_PATTERN = /^[A-Za-z0-9_-]{8,32}$/;
/** One run of an inbox stream; its frames are numbered within it. */
export const INBOX_EPOCH_PATTERN = LOWER_UUID_PATTERN;
export const INBOX_ACK_STATUSES = ['no_watch', 'resync', 'rate_limited', 'invalid'] as const;
export type InboxAckStatus = (typeof INBOX_ACK_STATUSES)[number];
/** Why a service has no inbox right now. */
export const INBOX_DESKTOP_REASONS = [
  'hibernated',
  'loading',
  'not_logged_in',
  'permission',
  'reads_disabled',
  'transfer',
  'off_host',
  'unsupported',
  'error',
] as const;
export type InboxDesktopReason = (typeof INBOX_DESKTOP_REASONS)[number];

const hubName = matching(HUB_NAME_PATTERN);
const version1 = v.literal(1);

export const InboxWatchFrameSchema = v.object({
  v: version1,
  type: v.literal('inbox_watch'),
  /** Each entry is checked by itself, so that one bad entry does not cost the others. */
  watch: v.array(v.unknown()),
  until: DateTimeSchema,
});
export const InboxWatchEntrySchema = v.object({ account: hubName, snapshot: v.boolean() });
export type InboxWatchEntry = v.InferOutput<typeof InboxWatchEntrySchema>;

export const InboxAckFrameSchema = v.object({
  v: version1,
  type: v.literal('inbox_ack'),
  account: hubName,
  status: v.string(),
  epoch: v.optional(v.unknown()),
  seq: v.optional(v.unknown()),
  retry_after_ms: v.optional(v.unknown()),
  message: v.optional(v.unknown()),
});

const shortText = (maxChars: number, problem: string) =>
  v.pipe(
    v.string(),
    v.check((text) => codePointLength(text) <= maxChars, problem),
  );
const chatId = matching(INBOX_CHAT_ID_PATTERN);
const unread = wholeNumber(0, INBOX_LIMITS.unreadMax);

export const InboxChatSchema = v.strictObject({
  id: chatId,
  chat: v.pipe(
    v.string(),
    v.check(
      (name) => name !== '' && codePointLength(name) <= INBOX_LIMITS.chatMaxChars && isPrintableText(name),
      'chat bukan printable 1–256',
    ),
  ),
  unread,
  preview: v.nullable(
    v.pipe(
      v.string(),
      v.check(
        (text) => codePointLength(text) <= INBOX_LIMITS.previewMaxChars && !text.includes('\0'),
        'preview > 280 / U+0000',
      ),
    ),
  ),
  /** As the service shows it. */
  time: v.nullable(shortText(INBOX_LIMITS.timeMaxChars, 'time > 64')),
  mine: v.optional(v.boolean()),
  muted: v.optional(v.boolean()),
});
export type InboxChat = v.InferOutput<typeof InboxChatSchema>;

const chatIds = (max: number) => v.pipe(v.array(chatId), v.maxLength(max));

export const InboxFrameSchema = v.pipe(
  v.strictObject({
    v: version1,
    type: v.literal('inbox'),
    /** The id of the service. */
    account: hubName,
    epoch: matching(INBOX_EPOCH_PATTERN),
    seq: wholeNumber(1, INBOX_LIMITS.seqMax),
    kind: v.picklist(['snapshot', 'delta']),
    state: v.picklist(['ok', 'unavailable']),
    reason: v.nullable(v.picklist(INBOX_DESKTOP_REASONS)),
    unread: v.nullable(unread),
    unread_unit: v.picklist(['chats', 'messages', 'unknown']),
    /** False when rows had to be left out. */
    complete: v.boolean(),
    at: DateTimeSchema,
    chats: v.pipe(v.array(InboxChatSchema), v.maxLength(INBOX_LIMITS.maxChats)),
    removed: chatIds(INBOX_LIMITS.maxRemoved),
    order: v.nullable(chatIds(INBOX_LIMITS.maxOrder)),
  }),
  crossRule(({ kind, state, reason, chats, removed, order }, report) => {
    if ((state === 'ok') !== (reason === null)) report(['reason'], 'reason null ⇔ state ok');

    const rows = chats.map(({ id }) => id);
    for (const [field, ids] of Object.entries({ chats: rows, removed, order: order ?? [] })) {
      if (hasRepeats(ids)) report([field], 'id ganda');
    }

    if (kind !== 'snapshot') return;
    if (removed.length > 0) report(['removed'], 'snapshot: removed harus []');
    if (order === null) return report(['order'], 'snapshot wajib order');
    if (state === 'unavailable' && rows.length + order.length > 0) {
      report(['chats'], 'snapshot unavailable tanpa baris');
    }
    if (order.length !== rows.length || !order.every((id) => rows.includes(id))) {
      report(['order'], 'order snapshot = id semua baris');
    }
  }),
);
export type InboxFrame = v.InferOutput<typeof InboxFrameSchema>;

export const inboxFrameProblems = (frame: unknown) =>
  frameProblems(InboxFrameSchema, frame, INBOX_LIMITS.maxFrameBytes);

const readFrame = <T>(schema: v.GenericSchema<unknown, T>, frame: unknown): T | null => {
  const read = v.safeParse(schema, frame);
  return read.success ? read.output : null;
};

export const UPDATE_ANNOUNCE_LIMITS = {
  /** The hub may ask all computers to wait a random time, so that they do not come at once. */
  jitterMaxS: 600,
  /** Announcements that are remembered against repeats. */
  seenMax: 32,
  seenTtlMs: 7 * 24 * 60 * 60_000,
  minGapMs: 120_000,
} as const;

const appVersion = matching(APP_VERSION_PATTERN);

export const UpdateAvailableFrameSchema = v.object({
  v: version1,
  type: v.literal('update_available'),
  announce_id: matching(UUID_PATTERN),
  version: appVersion,
  jitter_s: wholeNumber(0, UPDATE_ANNOUNCE_LIMITS.jitterMaxS),
  refresh_me: v.boolean(),
});
export type UpdateAvailableFrame = v.InferOutput<typeof UpdateAvailableFrameSchema>;
export const parseUpdateAvailableFrame = (frame: unknown) => readFrame(UpdateAvailableFrameSchema, frame);

/** The updater answers the dashboard within this time. */
export const APP_UPDATE_REPLY_TIMEOUT_MS = 20_000;

const installWish = v.picklist(['ask', 'when_idle']);
const updateProgress = {
  version: v.nullable(appVersion),
  progress: v.nullable(wholeNumber(0, 100)),
  install: v.nullable(installWish),
};

export const AppUpdatePayloadSchema = v.strictObject({ install: v.optional(installWish) });
export type AppUpdatePayload = v.InferOutput<typeof AppUpdatePayloadSchema>;

export const AppUpdateResultSchema = v.strictObject({
  state: v.picklist(['disabled', 'up_to_date', 'downloading', 'ready', 'error']),
  current_version: appVersion,
  ...updateProgress,
  reason: v.nullable(matching(/^[a-z][a-z0-9_-]{1,47}$/)),
});
export type AppUpdateResult = v.InferOutput<typeof AppUpdateResultSchema>;

/** Parts of the answer to "app.status". */
export const AppStatusUpdateSchema = v.strictObject({
  state: v.picklist([
    'disabled',
    'idle',
    'checking',
    'available',
    'not-available',
    'downloading',
    'downloaded',
    'error',
  ]),
  ...updateProgress,
});
export const AppStatusLiveViewSchema = v.strictObject({ enabled: v.boolean(), active: v.boolean() });
export type AppStatusLiveView = v.InferOutput<typeof AppStatusLiveViewSchema>;
