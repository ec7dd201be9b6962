// The state of one HV Chat account, and the list of the accounts on this computer.
import type { HVCHAT_LINK_STATES, HvChatConnection, HvChatSessionEnd } from './chat-records';
import type { HvChatBeta } from './server-answers';

export type HvChatPhase = 'off' | 'starting' | 'ready' | 'needs_enroll' | 'disabled' | 'no_access' | 'ended';

/** Why a chat waits for the user in the phase "disabled". */
export type HvChatDisabledReason =
  | 'no_keyring'
  | 'key_unavailable'
  | 'key_missing'
  | 'key_corrupt'
  | 'integrity'
  | 'db_rejected'
  | 'wrong_account'
  | 'identity_removed'
  | 'identity_stale'
  | 'engine_failed';

/** The progress of this computer's own offer to be linked. The class is the engine's word. */
export type HvChatLink = {
  readonly state: Exclude<(typeof HVCHAT_LINK_STATES)[number], 'cancelled'>;
  readonly class: string | null;
};

/** Sends that are not known to be stored: being confirmed, waiting for their conversation, or failed. */
export type HvChatUnsent = { readonly confirming: number; readonly held: number; readonly failed: number };
export const HVCHAT_NO_UNSENT: HvChatUnsent = Object.freeze({ confirming: 0, held: 0, failed: 0 });
export const hvChatUnsentTotal = ({ confirming, held, failed }: HvChatUnsent) => confirming + held + failed;

export type HvChatState = {
  readonly available: boolean;
  readonly phase: HvChatPhase;
  readonly reason: HvChatDisabledReason | null;
  readonly connection: HvChatConnection;
  readonly retryInMs: number | null;
  readonly outbox: number;
  /** The chat id, which is not the id of the vendor's account. */
  readonly accountId: string | null;
  readonly deviceId: string | null;
  readonly sessionEnded: HvChatSessionEnd | null;
  readonly unread: number;
  readonly mentionUnread: number;
  /** Rises when the page must read its lists again. */
  readonly epoch: number;
  /** A conversation that a click on a notification asked for. Only the answer of "hvchat:readState" has it. */
  readonly pendingOpen: string | null;
  readonly link: HvChatLink | null;
  /** Whether this device holds the account's identity key; null while it is no device of the account. */
  readonly holdsAik: boolean | null;
  /** Null until it was read. */
  readonly beta: Readonly<HvChatBeta> | null;
  readonly betaRevoked: boolean;
  readonly unsent: HvChatUnsent;
  readonly lostSends: number;
  /** Sends that the user discarded and that were delivered all the same. */
  readonly discardedSent: number;
  readonly storageWarning: 'wal_quarantined' | null;
};

/** What there is to know of an account that is not running. */
export const hvChatStateOff = (): HvChatState => ({
  available: false,
  phase: 'off',
  reason: null,
  connection: 'offline',
  retryInMs: null,
  outbox: 0,
  accountId: null,
  deviceId: null,
  sessionEnded: null,
  unread: 0,
  mentionUnread: 0,
  epoch: 0,
  pendingOpen: null,
  link: null,
  holdsAik: null,
  beta: null,
  betaRevoked: false,
  unsent: HVCHAT_NO_UNSENT,
  lostSends: 0,
  discardedSent: 0,
  storageWarning: null,
});

export type HvChatAccountEntry = {
  readonly slot: string;
  readonly role: 'primary' | 'extra';
  /** Unlike that of every other account. */
  readonly label: string;
  /** As the user named it. */
  readonly customLabel: string | null;
  readonly username: string | null;
  readonly displayName: string | null;
  /** Masked. */
  readonly emailHint: string | null;
  /** One or two letters, or "?". */
  readonly monogram: string;
  /** The colour of the monogram, 0 to 5. */
  readonly hue: number;
  readonly login: 'active' | 'paused' | 'ended';
  /** Whether its chats raise notifications. */
  readonly notify: boolean;
};

/** A code that the user confirms in the browser while signed in to the account to be added. */
export type HvChatAddLogin = {
  readonly userCode: string;
  readonly verificationUri: string;
  /** The same page with the code filled in. */
  readonly verificationUriComplete: string;
  /** ISO 8601. */
  readonly expiresAt: string;
  readonly intervalS: number;
  readonly browserOpened: boolean;
};

export const ADD_FAILURE_CODES = [
  'offline',
  'server',
  'server_outdated',
  'no_primary',
  'limit',
  'rate_limited',
  'expired',
  'access_denied',
  'no_access',
  'is_primary',
  'other_login',
  'busy',
  'relogin_mismatch',
  'no_keyring',
] as const;
export type HvChatAddFailure = (typeof ADD_FAILURE_CODES)[number];

/** `relogin` is the slot of an ended account that signs in again, or null for a new one. */
export type HvChatAddFlowState = { readonly relogin: string | null } & (
  | { readonly state: 'starting' | 'completing' }
  | { readonly state: 'polling'; readonly login: HvChatAddLogin; readonly offline: boolean }
  | { readonly state: 'failed'; readonly error: HvChatAddFailure }
);

export type HvChatAccounts = {
  /** The primary account first, then the others as they were added. */
  readonly accounts: readonly HvChatAccountEntry[];
  /** The most accounts that are allowed now. */
  readonly max: number;
  readonly canAdd: boolean;
  /** The adding of an account that is under way or has failed. */
  readonly adding: HvChatAddFlowState | null;
};
