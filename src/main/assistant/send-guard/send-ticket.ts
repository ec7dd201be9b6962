// What the send guard answers when it is asked for one message: a ticket, or a rejection.

export type SendOrigin = 'ai' | 'web';

/** A "message.send" in the hub's field names. */
export type GuardCommand = {
  readonly command_id: string;
  readonly type: 'message.send';
  readonly origin: SendOrigin;
  /** The service's type. */
  readonly service?: string;
  /** The service's id. */
  readonly account?: string;
  readonly payload: unknown;
  /** Converted from the hub's clock to ours. */
  readonly expires_at: string;
  readonly delivered_at?: string;
  readonly actor?: { readonly kind: 'member'; readonly id: string };
};

/** In their order. */
export type GuardCheck =
  | 'kill_rule'
  | 'consent'
  | 'pause'
  | 'limits'
  | 'approval'
  | 'new_contact'
  | 'reply_window'
  | 'unanswered'
  | 'same_text'
  | 'claim';

export type SendGuardRejection = {
  readonly kind: 'rejected';
  readonly code:
    | 'automation_disabled'
    | 'consent_required'
    | 'send_paused'
    | 'rate_limited'
    | 'approval_declined'
    | 'approval_timeout'
    | 'new_contact_blocked'
    | 'reply_window_closed'
    | 'unanswered_limit'
    | 'duplicate_text_limit';
  readonly check: GuardCheck;
  /** In the user's language. */
  readonly message: string;
  readonly retryAt: number | null;
};

/** What the page shows of the chat that is written to. */
export type SendChatEvidence = {
  /** The chat's names: the digits of its number, its title. */
  readonly refs: readonly string[];
  /** The time of the newest incoming bubble. */
  readonly domLastIn: number | null;
  /** An incoming bubble stands below the last outgoing one. */
  readonly domInAfterOut?: boolean;
};

/** `maxMs` is already multiplied by `scale`, which is 1 except in tests. */
export type TypingPlan = {
  readonly cpsMin: number;
  readonly cpsMax: number;
  readonly maxMs: number;
  readonly scale: number;
};

export type RestrictionReason = 'banner' | 'logout' | 'invalid_numbers';

/** The checks that need the page. None throws; null means go on. */
export type SendGuardExec = {
  newContact(): SendGuardRejection | null;
  checkChat(chat: SendChatEvidence, text: string): SendGuardRejection | null;
  /** Checks everything once more and writes the send to the disk. Nothing may be typed before it answers null. */
  claim(chat: SendChatEvidence, text: string, newContact: boolean): SendGuardRejection | null;
  /** To be asked before each piece that is typed, and before the send: the user may press "Pause" meanwhile. */
  mayGoOn(): SendGuardRejection | null;
  typing(): TypingPlan;
  restricted(reason: RestrictionReason): void;
  /** The number has no chat at the service. */
  newContactMissing(): void;
};

export type SentMessage = { readonly chatRef: string; readonly text: string; readonly newContact: boolean };

/** The permission for exactly one message. It ends with `commit` or `release`. */
export type SendGuardTicket = {
  readonly kind: 'ticket';
  readonly instanceId: string;
  readonly exec: SendGuardExec;
  /** The message may have gone out. */
  commit(sent: SentMessage): void;
  /** It has not. */
  release(): void;
};
