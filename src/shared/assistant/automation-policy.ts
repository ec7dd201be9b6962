// How much an assistant may do in a chat service, WhatsApp above all: it restricts accounts that send like machines.
// The hub may tighten these limits within their ranges, never beyond.

type Rule = { byDefault: number; min: number; max: number };
const rule = (byDefault: number, min: number, max: number): Rule => ({ byDefault, min, max });

const RULES = {
  ai_per_minute: rule(4, 1, 10),
  ai_per_hour: rule(40, 1, 60),
  ai_per_day: rule(200, 1, 200),
  /** "total" counts every automated send, whoever asked for it. */
  total_per_minute: rule(10, 1, 10),
  total_per_day: rule(200, 1, 200),
  new_contacts_per_day: rule(10, 0, 10),
  /** Messages in one chat that nobody has answered. */
  unanswered_max: rule(3, 1, 5),
  /** Chats that may get the same text. */
  duplicate_text_max: rule(5, 1, 5),
  /** The assistant may write for so long after the contact's last message. */
  reply_window_h: rule(24, 1, 168),
  delay_min_s: rule(2, 2, 30),
  delay_max_s: rule(8, 2, 30),
  typing_cps_min: rule(6, 1, 15),
  typing_cps_max: rule(10, 1, 15),
  typing_max_s: rule(8, 2, 15),
  /** Rest after WhatsApp has restricted the account. */
  restriction_pause_h: rule(24, 1, 72),
} satisfies Record<string, Rule>;

export type WhatsAppPolicyKey = keyof typeof RULES;
export type WhatsAppPolicy = Readonly<Record<WhatsAppPolicyKey, number>>;

export const WHATSAPP_POLICY_KEYS = Object.keys(RULES) as readonly WhatsAppPolicyKey[];

const column = <T>(read: (rule: Rule) => T) =>
  Object.freeze(Object.fromEntries(WHATSAPP_POLICY_KEYS.map((key) => [key, read(RULES[key])]))) as Readonly<
    Record<WhatsAppPolicyKey, T>
  >;

export const WHATSAPP_POLICY_DEFAULTS: WhatsAppPolicy = column(({ byDefault }) => byDefault);
export const WHATSAPP_POLICY_CLAMP = column(({ min, max }) => [min, max] as const);

export type SendGuardFamily = 'whatsapp' | 'other';
/** Only the consumer service has the strict rules, not its business edition. */
export const sendGuardFamily = (serviceType: string): SendGuardFamily =>
  serviceType === 'whatsapp' ? 'whatsapp' : 'other';

/** Automated sends of one service of the other family. */
export const OTHER_FAMILY_HUB_LIMITS = { perMinute: 60, perHour: 1_000 } as const;

const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;
const DAY_MS = 24 * HOUR_MS;
export const SEND_GUARD_WINDOWS_MS = { minute: MINUTE_MS, hour: HOUR_MS, day: DAY_MS } as const;

export const SEND_GUARD_LIMITS = {
  consentsMax: 64,
  sendsPerInstanceMax: 1_000,
  chatsPerInstanceMax: 2_000,
  newContactsPerInstanceMax: 10,
  sendsRetentionMs: 25 * HOUR_MS,
  chatsRetentionMs: 8 * DAY_MS,
  newContactsRetentionMs: DAY_MS,
  /** A damaged ledger has forgotten what was sent, so nothing more is sent for this long. */
  corruptLockoutMs: HOUR_MS,
  /** Without the hub, its last policy holds this long; then the defaults do, without any kill rules. */
  storedPolicyMaxAgeMs: DAY_MS,
  /** How long a send waits for the user's approval, and how long before the command expires it stops waiting. */
  approvalMaxMs: 10 * MINUTE_MS,
  approvalMarginMs: 30_000,
  approvalPreviewMaxChars: 200,
  /** Shorter texts ("ok") may repeat. */
  duplicateMinChars: 20,
  ledgerKeyBytes: 32,
  /** The ledger keeps only this much of each keyed digest. */
  digestBytes: 16,
} as const;

export const CONSENT_KINDS = ['wa_send_risk', 'wa_new_contacts'] as const;
export type ConsentKind = (typeof CONSENT_KINDS)[number];
/** Raise a version with its text: an older consent then no longer counts. */
export const CONSENT_TEXT_VERSIONS: Readonly<Record<ConsentKind, string>> = {
  wa_send_risk: 'wa-send-risk-1',
  wa_new_contacts: 'wa-new-contacts-1',
};
export const CONSENT_TEXT_VERSION_PATTERN = /^[a-z0-9-]{1,32}$/;
export const SHA256_HEX_PATTERN = /^[0-9a-f]{64}$/;

/** Service types without an entry count as "beta". */
export const AUTOMATION_MATURITY: ReadonlyMap<string, 'stable' | 'beta'> = new Map([
  ['whatsapp', 'stable'],
  ['telegram', 'beta'],
]);

/** What a kill rule of the hub stops. */
export const AUTOMATION_SCOPES = ['all', 'send', 'read', 'events'] as const;
export type AutomationScope = (typeof AUTOMATION_SCOPES)[number];
export const KILL_SWITCH_REASONS = [
  'selector_broken',
  'whatsapp_change',
  'restriction_wave',
  'investigating',
  'other',
] as const;

export const scopeCovers = (scope: AutomationScope, operation: Exclude<AutomationScope, 'all'>) =>
  scope === 'all' || scope === operation;

export const AUTOMATION_POLICY_LIMITS = { frameMaxBytes: 16_384, rulesMax: 50, selectorVersionsMax: 16 } as const;
/** The version of the table that finds things in a service's page. */
export const SELECTOR_VERSION_PATTERN = /^[A-Za-z0-9][A-Za-z0-9._-]{0,31}$/;

export const AUTOMATION_DIAG_STEPS = [
  'ensure_app',
  'search',
  'open_chat',
  'read_messages',
  'type',
  'send',
  'verify_sent',
  'unread_list',
  'detect_login',
  'guard',
] as const;
export const AUTOMATION_DIAG_LIMITS = { maxBytes: 1_024, countKeysMax: 16, countMin: -1, countMax: 15 } as const;
