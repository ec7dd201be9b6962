// What a service is doing right now. Lives only in memory.
import type { CommandGiver } from '../assistant/activity-entry';
import type { UnreadUnit } from './catalog';

export type ServiceStatus = 'idle' | 'loading' | 'ready' | 'hibernated' | 'error';

export type ServiceLoadErrorKind =
  | 'offline'
  | 'dns'
  | 'refused'
  | 'timeout'
  | 'cert'
  /** That of the service's network profile. */
  | 'proxy'
  /** The one in the computer's own settings. */
  | 'system_proxy'
  | 'generic'
  | 'crashed'
  | 'unresponsive'
  | 'unknown_type';

export type ServiceLoadError = {
  readonly code: string;
  /** In the user's language. */
  readonly message: string;
  readonly kind: ServiceLoadErrorKind;
  /** ISO time of the next automatic retry. */
  readonly retryAt: string | null;
  /** True while an automatic retry is under way. */
  readonly retrying?: boolean;
  /** Only for "unresponsive": ISO time at which the page was first seen so. */
  readonly since?: string;
};

export type TransferMark = {
  readonly key: string;
  readonly direction: 'outgoing';
  readonly mode: 'move' | 'copy';
};

/** The command that holds a service's page, since that ISO time. */
export type PageAutomation = CommandGiver & { readonly type: string; readonly since: string };

export type ServiceRuntimeState = {
  readonly id: string;
  readonly status: ServiceStatus;
  readonly unread: number;
  readonly title: string | null;
  /** Null while the page has not said. */
  readonly loggedIn: boolean | null;
  readonly canGoBack: boolean;
  readonly canGoForward: boolean;
  readonly url: string | null;
  readonly error: ServiceLoadError | null;
  readonly unreadUnit?: UnreadUnit | null;
  /** The page's host while it is outside the service's own hosts. */
  readonly offHost?: string | null;
  /** Where the page wanted to go by itself, and was not let. */
  readonly heldBack?: string | null;
  /** Whose page the front one of its popups shows. */
  readonly popupHost?: string | null;
  readonly aiBusy?: PageAutomation | null;
  readonly sleepReason?: 'manual' | 'idle' | 'memory' | 'transfer' | null;
  /** The signed-in account may not use this computer's data. */
  readonly ownerBlocked?: boolean;
  /** Set while a session transfer takes the service elsewhere. */
  readonly transfer?: TransferMark | null;
};
export type ServiceRuntimeStates = Readonly<Record<string, ServiceRuntimeState>>;
