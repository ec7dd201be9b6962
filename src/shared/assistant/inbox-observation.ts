// What the observer of a chat list tells, and how it is asked to watch one.
import type { InboxDesktopReason } from '../online/hub-frames';
import type { UnreadUnit } from '../services/catalog';

export type InboxRow = {
  /** Means nothing outside this run of the application. */
  readonly id: string;
  readonly chat: string;
  readonly unread: number;
  readonly preview: string | null;
  readonly time: string | null;
  /** The last message is the user's own. */
  readonly mine: boolean;
  readonly muted: boolean;
};

export type InboxUnit = UnreadUnit | 'unknown';

export type InboxObservation = {
  readonly unread: number | null;
  readonly unreadUnit: InboxUnit;
  /** The rows cover every unread chat. */
  readonly complete: boolean;
  readonly at: number;
  /** Of a snapshot all rows in their order, of a delta the new and the changed ones. */
  readonly chats: readonly InboxRow[];
} & (
  | { readonly kind: 'snapshot'; readonly state: 'ok'; readonly reason: null }
  | { readonly kind: 'snapshot'; readonly state: 'unavailable'; readonly reason: InboxDesktopReason }
  | {
      readonly kind: 'delta';
      readonly state: 'ok';
      readonly reason: null;
      readonly removed: readonly string[];
      /** Null while it is the same. */
      readonly order: readonly string[] | null;
    }
);

export type InboxSink = (observation: InboxObservation) => void;
/** Asked before every read; null lets it happen. */
export type InboxGate = () => InboxDesktopReason | null;

export type InboxWatchHandle = {
  /** The next observation holds all rows. */
  requestSnapshot(): void;
  /** Something that the gate depends on has changed. */
  recheck(): void;
  /** Nothing reaches the sink afterwards. */
  stop(): void;
};

export type InboxObserver = {
  supports(serviceId: string): boolean;
  start(serviceId: string, sink: InboxSink, options?: { gate?: InboxGate }): InboxWatchHandle;
};
