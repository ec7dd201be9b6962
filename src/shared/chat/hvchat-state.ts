// The state of one HV Chat account, and the list of accounts.
import type { HvChatConnection, HvChatSessionEnd } from './chat-records';

export type HvChatPhase = 'off' | 'starting' | 'ready' | 'needs_enroll' | 'disabled' | 'no_access' | 'ended';

export type HvChatUnsent = { readonly confirming: number; readonly held: number; readonly failed: number };
export const HVCHAT_NO_UNSENT: HvChatUnsent = Object.freeze({ confirming: 0, held: 0, failed: 0 });
export const hvChatUnsentTotal = ({ confirming, held, failed }: HvChatUnsent) => confirming + held + failed;

export type HvChatState = {
  readonly available: boolean;
  readonly phase: HvChatPhase;
  readonly reason: string | null;
  readonly connection: HvChatConnection;
  readonly retryInMs: number | null;
  readonly outbox: number;
  readonly accountId: string | null;
  readonly deviceId: string | null;
  readonly sessionEnded: HvChatSessionEnd | null;
  readonly unread: number;
  readonly mentionUnread: number;
  /** Rises when the page must read its lists again. */
  readonly epoch: number;
  readonly pendingOpen: string | null;
  readonly link: {
    readonly state: 'waiting' | 'completed' | 'expired' | 'failed';
    readonly class: string | null;
  } | null;
  readonly holdsAik: boolean | null;
  readonly beta: { readonly quota_open?: boolean } | null;
  readonly betaRevoked: boolean;
  readonly unsent: HvChatUnsent;
  readonly lostSends: number;
  readonly discardedSent: number;
  readonly storageWarning: 'wal_quarantined' | null;
};

export type HvChatAccount = { readonly slot: string; readonly role?: 'primary' | 'extra' };
export type HvChatAccounts = {
  readonly accounts: readonly HvChatAccount[];
  readonly canAdd?: boolean;
  readonly adding?: boolean | null;
};
