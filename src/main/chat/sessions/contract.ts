// The chat of one account: what it offers to the account manager, and what it is given.
import type { Session } from '../../../host/api';
import type { Unsubscribe } from '../../../shared/base/event';
import type { Lang } from '../../../shared/base/language';
import type { ChatAnswers, SessionArguments } from '../../../shared/bridge/requests/chat';
import type { RequestOf } from '../../../shared/bridge/ui-messages';
import type { HvChatEvent } from '../../../shared/chat/hvchat-events';
import type { HvChatState } from '../../../shared/chat/hvchat-state';
import type { Logger } from '../../base/logging/log';
import type { Timers } from '../../base/timing/timers';
import type { SystemNotificationOptions } from '../../desktop/notifications/system-notice';
import type { OwnerGate } from '../../online/owner/contract';
import type { ChatEndpoint, EngineFactory, EngineLocation } from '../engine/contract';
import type { Keyring } from './data/chat-folder';

/** What a chat knows of its account. */
export type AccountPort = {
  /**
   * `signedInId` is null unless the account can be used. `dataVersion` rises whenever the account's data was read, and
   * is 0 when that is not known.
   */
  state(): { readonly signedInId: string | null; readonly dataVersion: number };
  onChange(listener: () => void): Unsubscribe;
  accessToken(): Promise<string | null>;
  /** Asks the account to renew itself. */
  refresh?(): Promise<unknown>;
};

/** Lets few engines come up at a time. The answer lets the next one go; after an abort it does nothing. */
export type StartGate = { acquire(options: { readonly signal: AbortSignal }): Promise<() => void> };

export type HvChatNotifyLabel = { readonly label: string; readonly privateLabel: string };

type Follows = { onChange(listener: () => void): Unsubscribe };

/** The same for all accounts. */
export type HvChatSurroundings = {
  readonly userData: string;
  readonly clientVersion: string;
  readonly lang: () => Lang;
  /** Notifications may say what a message says. */
  readonly previewAllowed: () => boolean;
  readonly secrets: Keyring;
  /** The address of the account API. */
  readonly apiUrl: string;
  /** Of the application's own session, never of a service's. */
  readonly fetch: Session['fetch'];
  readonly resolveProxy: Session['resolveProxy'];
  readonly lock: { isLocked(): boolean } & Follows;
  readonly privacyScreen: { isActive(): boolean } & Follows;
  readonly owner: Pick<OwnerGate, 'state' | 'awaitingEvaluation' | 'onChange'>;
  readonly windowFocused: () => boolean;
  readonly showWindow: () => void;
  readonly closeNotifications: (tagPrefix: string, group: string) => void;
  /** Looked for anew at each call. */
  readonly binary: () => EngineLocation;
  readonly endpoint: ChatEndpoint;
  readonly now: () => number;
  readonly random: () => number;
  readonly timers: Timers;
};

/** Of one account's slot. */
export type HvChatSlotParts = {
  readonly slot: string;
  readonly primary: boolean;
  /** The vendor's account, whose data lies in a folder of its own. */
  readonly accountId: string;
  readonly account: AccountPort;
  readonly log: Logger;
  readonly engineFactory: EngineFactory;
  readonly notify: {
    readonly tagPrefix: string;
    readonly group: string;
    /** Of notifications made before there were several accounts. */
    readonly legacyGroup: string | null;
    /** Names the account in a notification's title; null while there is only one. */
    label(): HvChatNotifyLabel | null;
  };
  readonly showSystemNotification: (notice: SystemNotificationOptions) => void;
  /** The network is back, the computer woke, or the screen was unlocked. */
  readonly onWake: (listener: () => void) => Unsubscribe;
  readonly onWindowFocus?: (listener: () => void) => Unsubscribe;
  readonly startGate?: StartGate;
  /** The remote configuration tells of changes of the beta, so that nobody need ask. */
  readonly configCovers?: () => boolean;
  /** The login rests for now: what waits to be sent is counted, not forgotten. */
  readonly suspended?: () => boolean;
  readonly onBeta?: (beta: { readonly access: boolean; readonly accountsMax: number | null }) => void;
  /** The server refuses this account because the primary one has no access. */
  readonly onPrimaryDenied?: () => void;
  /** The account's own name has changed. */
  readonly onProfile?: () => void;
};

export type HvChatSessionDeps = HvChatSurroundings & HvChatSlotParts;

/** The page's requests without the slot. None fails by throwing. The PIN for a reset was asked for before. */
export type HvChatSessionRequests = {
  readonly [Channel in RequestOf<'chatSession'>]: (...args: SessionArguments<Channel>) => Promise<ChatAnswers[Channel]>;
};

export type HvChatOwnProfile = { readonly username: string | null; readonly displayName: string | null };

export type HvChatSession = {
  readonly slot: string;
  readonly primary: boolean;
  readonly requests: HvChatSessionRequests;

  state(): HvChatState;
  /** These three are silent while the application is locked or covered. */
  onChange(listener: (state: HvChatState) => void): Unsubscribe;
  onEvent(listener: (event: HvChatEvent) => void): Unsubscribe;
  onOpenRequest(listener: (request: { readonly conversationId: string }) => void): Unsubscribe;
  badgeCount(): number;
  /** It may be another one now; told also while the application is locked or covered. */
  onCount(listener: () => void): Unsubscribe;
  /** Nothing is under way that a later account should wait for. */
  stable(): boolean;

  start(): void;
  /** `pause`: for an update; the sends that wait stay in memory for the next `start`. */
  stop(options?: { readonly pause?: boolean }): Promise<void>;
  /** For good. `keepQueue`: unconfirmed sends are counted for the account's next session, not forgotten. */
  dispose(options?: { readonly keepQueue?: boolean }): Promise<void>;
  forceKill(): void;
  /** Takes the account's present login, as after a new sign-in. */
  restartLogin(): Promise<void>;
  /** Around a wipe of all chat data. */
  wipeHold(): Promise<void>;
  wipeRelease(): Promise<void>;

  /** Shows the window, and asks the page to open the conversation. */
  openConversation(conversationId: string): void;
  /** The page has read a chat state, so it can show alerts. */
  markUiReady(): void;
  ownProfile(): HvChatOwnProfile | null;
  /** Reads the own profile once for each engine, if nobody has yet. */
  loadProfileHint(): void;

  refreshBetaNow(): void;
  noteQuotaOpen(isOpen: boolean): void;
  noteBetaAccess(hasAccess: boolean): void;
};
