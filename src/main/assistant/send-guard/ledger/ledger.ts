// The send guard's memory across restarts: its form on the disk, and what keeps it small.
//
// The form is strict, and a file that breaks it is set aside with every consent. So write only what loads.
import * as v from 'valibot';
import {
  AUTOMATION_POLICY_LIMITS,
  CONSENT_KINDS,
  CONSENT_TEXT_VERSION_PATTERN,
  CONSENT_TEXT_VERSIONS,
  type ConsentKind,
  SEND_GUARD_LIMITS,
  SHA256_HEX_PATTERN,
  WHATSAPP_POLICY_KEYS,
  type WhatsAppPolicyKey,
} from '../../../../shared/assistant/automation-policy';
import { AutomationKillRuleSchema } from '../../../../shared/assistant/policy-frame';
import { PAUSE_REASONS } from '../../../../shared/assistant/send-guard-status';
import { DateTimeSchema } from '../../../../shared/base/date-time';
import { INSTANCE_ID_PATTERN, isRecord, UUID_PATTERN } from '../../../../shared/base/identifiers';
import { matching, wholeNumber } from '../../../../shared/base/schema-rules';
import { clampAt } from './send-windows';

/**
 * A file with another number fails the literal check and is set aside, so raising this alone would
 * lose every stored consent.
 */
const LEDGER_VERSION = 1;
/**
 * This is base64 of exactly 32 bytes: 43 characters and one "=". The key that newLedgerKey makes
 * must have that length, or the next start refuses the file.
 */
const LEDGER_KEY_PATTERN = /^[A-Za-z0-9+/]{43}=$/;
/**
 * 16 bytes in base64url without padding make 22 characters, so a digest cut to any other length
 * would not load.
 */
const DIGEST_PATTERN = /^[A-Za-z0-9_-]{22}$/;
const SALVAGED_PAUSE_MAX_MS = 72 * 3_600_000;

/**
 * The upper end is the last moment that a Date can hold; toISOString throws beyond it.
 */
const time = wholeNumber(0, 8_640_000_000_000_000);
const count = wholeNumber(0, 1_000_000);
const digest = matching(DIGEST_PATTERN);
const instanceId = matching(INSTANCE_ID_PATTERN);
/**
 * A list that is too long fails the whole file; it is not cut. Writers must therefore cut it
 * themselves, as upsertConsent and pruneLists do.
 */
const listOf = <Item extends v.GenericSchema>(item: Item, max: number) => v.pipe(v.array(item), v.maxLength(max));

/**
 * An unknown field is refused here, unlike at the top level of the ledger, where it is dropped on
 * loading and so missing from the next save.
 */
const LedgerSendSchema = v.strictObject({
  at: time,
  origin: v.picklist(['ai', 'web']),
  chat: digest,
  text: v.nullable(digest),
  newContact: v.boolean(),
});
const LedgerChatSchema = v.strictObject({ lastIn: v.nullable(time), lastOut: v.nullable(time), outSinceIn: count });
const LedgerPauseSchema = v.strictObject({ until: time, reason: v.picklist(PAUSE_REASONS), at: time });
const LedgerConsentSchema = v.strictObject({
  instanceId,
  kind: v.picklist(CONSENT_KINDS),
  textVersion: matching(CONSENT_TEXT_VERSION_PATTERN),
  locale: v.picklist(['id', 'en']),
  textSha256: matching(SHA256_HEX_PATTERN),
  acceptedAt: DateTimeSchema,
  recordedAt: DateTimeSchema,
  recordId: matching(UUID_PATTERN),
});

/**
 * Every key is required, so a stored policy that lacks one fails the file. Keys that are not in
 * the list are dropped.
 */
const policyValues = Object.fromEntries(WHATSAPP_POLICY_KEYS.map((key) => [key, count]));
const StoredPolicySchema = v.strictObject({
  version: wholeNumber(0, Number.MAX_SAFE_INTEGER),
  receivedAt: time,
  /** When a connected hub last stood behind it. */
  confirmedAt: v.optional(time),
  value: v.strictObject({
    whatsapp: v.object(policyValues as Record<WhatsAppPolicyKey, typeof count>),
    kill: listOf(AutomationKillRuleSchema, AUTOMATION_POLICY_LIMITS.rulesMax),
  }),
});

export const LedgerSchema = v.object({
  v: v.literal(LEDGER_VERSION),
  /** Chats and texts are only kept as digests under this key. */
  key: matching(LEDGER_KEY_PATTERN),
  policy: v.nullable(StoredPolicySchema),
  consents: listOf(LedgerConsentSchema, SEND_GUARD_LIMITS.consentsMax),
  sends: v.record(instanceId, listOf(LedgerSendSchema, SEND_GUARD_LIMITS.sendsPerInstanceMax)),
  chats: v.record(instanceId, v.record(digest, LedgerChatSchema)),
  newContacts: v.record(instanceId, listOf(time, SEND_GUARD_LIMITS.newContactsPerInstanceMax)),
  pauses: v.record(instanceId, LedgerPauseSchema),
  /** Nothing goes to WhatsApp until then, since a damaged file has forgotten what was sent. */
  lockedUntil: v.nullish(time),
});

export type SendGuardLedger = v.InferOutput<typeof LedgerSchema>;
export type LedgerSend = v.InferOutput<typeof LedgerSendSchema>;
export type LedgerChat = v.InferOutput<typeof LedgerChatSchema>;
export type LedgerPause = v.InferOutput<typeof LedgerPauseSchema>;
export type LedgerConsent = v.InferOutput<typeof LedgerConsentSchema>;
export type StoredAutomationPolicy = v.InferOutput<typeof StoredPolicySchema>;

export const emptyLedger = (key: string): SendGuardLedger => ({
  v: LEDGER_VERSION,
  key,
  policy: null,
  consents: [],
  sends: {},
  chats: {},
  newContacts: {},
  pauses: {},
  lockedUntil: null,
});

/**
 * The end itself is no longer paused: a pause until 1,000 is over when now is 1,000.
 */
export function activePause({ pauses }: SendGuardLedger, id: string, now: number): LedgerPause | null {
  const pause = pauses[id];
  return pause && pause.until > now ? pause : null;
}

export const activeLockEnd = ({ lockedUntil }: SendGuardLedger, now: number) =>
  lockedUntil && lockedUntil > now ? lockedUntil : null;

/** A consent to an older text does not count. */
export const findConsent = ({ consents }: SendGuardLedger, id: string, kind: ConsentKind) =>
  consents.find(
    (consent) =>
      consent.instanceId === id && consent.kind === kind && consent.textVersion === CONSENT_TEXT_VERSIONS[kind],
  );

/**
 * Replaces only a consent of the same service, kind and text version; those to other versions
 * stay. The new one goes to the end, so when the list is full the cut takes the one written
 * longest ago.
 */
export function upsertConsent(ledger: SendGuardLedger, consent: LedgerConsent): void {
  const others = ledger.consents.filter(
    ({ instanceId, kind, textVersion }) =>
      instanceId !== consent.instanceId || kind !== consent.kind || textVersion !== consent.textVersion,
  );
  ledger.consents = [...others, consent].slice(-SEND_GUARD_LIMITS.consentsMax);
}

/**
 * These are the live tables, not copies, so a delete on them changes the ledger. A new table keyed
 * by service belongs here too, or purgeInstance would leave its data behind and knownInstances
 * would overlook it.
 */
const tablesOf = ({ sends, chats, newContacts, pauses }: SendGuardLedger) => [sends, chats, newContacts, pauses];

export const knownInstances = (ledger: SendGuardLedger) =>
  new Set([...tablesOf(ledger).flatMap(Object.keys), ...ledger.consents.map((consent) => consent.instanceId)]);

export function purgeInstance(ledger: SendGuardLedger, id: string): void {
  for (const table of tablesOf(ledger)) delete table[id];
  ledger.consents = ledger.consents.filter((consent) => consent.instanceId !== id);
}

/**
 * A chat with neither time counts as last active at 0, so it is among the first to go.
 */
const lastActivity = ({ lastIn, lastOut }: LedgerChat, now: number) =>
  clampAt(Math.max(lastIn ?? 0, lastOut ?? 0), now);

/**
 * Keeps the last max items, which are the newest only if items are appended in order of time. A
 * list left empty loses its key; one that was empty before is removed too, but does not count as a
 * change.
 */
function pruneLists<Item>(table: Record<string, Item[]>, isKept: (item: Item) => boolean, max: number): boolean {
  let isChanged = false;
  for (const [id, items] of Object.entries(table)) {
    const kept = items.filter(isKept).slice(-max);
    isChanged ||= kept.length < items.length;
    if (kept.length > 0) table[id] = kept;
    else delete table[id];
  }
  return isChanged;
}

function pruneChats({ chats: table }: SendGuardLedger, now: number): boolean {
  const { chatsRetentionMs, chatsPerInstanceMax } = SEND_GUARD_LIMITS;
  let isChanged = false;
  for (const [id, chats] of Object.entries(table)) {
    const activityOf = (chat: string) => lastActivity(chats[chat]!, now);
    const all = Object.keys(chats);
    // A chat that is exactly as old as the retention time goes as well.
    const dropped = all.filter((chat) => activityOf(chat) <= now - chatsRetentionMs);
    if (all.length - dropped.length > chatsPerInstanceMax) {
      // The chats dropped by age are the oldest, so they fill the end of this sorted list and the
      // slice stops before them. With 2,002 chats, 1 too old and a cap of 2,000, it takes only
      // index 2,000, and no chat is dropped twice.
      const byActivity = all.map((chat) => ({ chat, at: activityOf(chat) })).sort((a, b) => b.at - a.at);
      dropped.push(...byActivity.slice(chatsPerInstanceMax, all.length - dropped.length).map(({ chat }) => chat));
    }
    for (const chat of dropped) delete chats[chat];
    if (dropped.length === all.length) delete table[id];
    isChanged ||= dropped.length > 0;
  }
  return isChanged;
}

/** Answers whether anything was dropped. */
export function pruneLedger(ledger: SendGuardLedger, now: number): boolean {
  const limits = SEND_GUARD_LIMITS;
  const endedPauses = Object.keys(ledger.pauses).filter((id) => !activePause(ledger, id, now));
  for (const id of endedPauses) delete ledger.pauses[id];
  // A file may leave the lock out. Taking that as null keeps the comparison below from reporting a
  // change when there was no lock before or after.
  const lockEnd = ledger.lockedUntil ?? null;
  ledger.lockedUntil = activeLockEnd(ledger, now);

  // The array runs every step before it looks for a true. Joined with ||, the first change would
  // skip the pruning after it.
  return [
    pruneLists(ledger.sends, ({ at }) => at > now - limits.sendsRetentionMs, limits.sendsPerInstanceMax),
    pruneChats(ledger, now),
    pruneLists(ledger.newContacts, (at) => at > now - limits.newContactsRetentionMs, limits.newContactsPerInstanceMax),
    endedPauses.length > 0,
    lockEnd !== ledger.lockedUntil,
  ].includes(true);
}

/**
 * Looser than the stored form: extra fields are ignored, "at" may be anything, and "until" may lie
 * beyond the last valid date, since it is capped afterwards.
 */
const DamagedPauseSchema = v.object({
  until: v.pipe(v.number(), v.integer()),
  reason: v.picklist(PAUSE_REASONS),
  at: v.optional(v.unknown()),
});

/** Damage to the file must not end a pause that protects a number. */
export function salvagePauses(content: unknown, now: number): SendGuardLedger['pauses'] {
  const pauses: SendGuardLedger['pauses'] = {};
  if (!isRecord(content) || !isRecord(content['pauses'])) return pauses;
  for (const [id, pause] of Object.entries(content['pauses'])) {
    // One bad entry is skipped, and the others are still saved.
    if (!INSTANCE_ID_PATTERN.test(id) || !v.is(DamagedPauseSchema, pause) || pause.until <= now) continue;
    // A pause with 24 hours left keeps its end; one until 9e15 ends 72 hours from now. The cap
    // also brings the end back into the range that the strict schema accepts.
    const until = Math.min(pause.until, now + SALVAGED_PAUSE_MAX_MS);
    // A start that is missing, broken or later than now becomes now, so the salvaged pause can be
    // stored and loaded again.
    pauses[id] = { until, reason: pause.reason, at: v.is(wholeNumber(0, now), pause.at) ? pause.at : now };
  }
  return pauses;
}
