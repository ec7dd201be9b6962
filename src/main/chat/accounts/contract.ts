// What the rest of the application may ask of the built-in chat.
import type { Unsubscribe } from '../../../shared/base/event';
import type { HvChatState, HvChatUnsent } from '../../../shared/chat/hvchat-state';
import type { EventSource } from '../../base/ui-parts/event-sources';
import type { RequestsOf } from '../../base/ui-parts/request-handlers';

/** Where a chat account keeps its data. `chatId` is null until that is known. */
export type ChatFolder = { readonly slot: string; readonly chatId: string | null; readonly folder: string };

/** It has so many operations that they are called like the requests themselves. */
export type HvChatManager = RequestsOf<'chatSession' | 'chatAccounts'> & {
  /** Null for a slot that holds no account. */
  state(slot: string): HvChatState | null;
  /** Of the accounts that have a chat now. */
  folders(): readonly ChatFolder[];
  /** Sends of all accounts that are not known to be stored; null while there is no account. */
  unsent(): HvChatUnsent | null;
  /** A quiet update must wait: a message is on its way. */
  holdsInstall(): boolean;
  /** Chats or keys lie on the disk. Must answer before `start`. */
  hasLocalData(): boolean;
  /** Fails when something was left behind. */
  clearLocalData(): Promise<void>;
  applyConfigChatBeta(limits: { accountsMax: number; quotaOpen: boolean }): void;
  /** Asks the account API whether the logins of the further chat accounts still hold. */
  validateLogins(reason: 'config'): Promise<void>;
  badgeCount(): number;
  /** Something waits for the user that is not an unread message. */
  noticePending(): boolean;
  /** One of these two may have changed; told also while the application is locked or covered. */
  onCount(listener: () => void): Unsubscribe;
  readonly onChange: EventSource<'hvchat:changed'>;
  readonly onEvent: EventSource<'hvchat:event'>;
  readonly onOpenRequest: EventSource<'hvchat:open'>;
  readonly onAccounts: EventSource<'hvchat:accounts'>;
  start(): void;
  /** `pause`: for an update; what waits to be sent goes on at the next `start`. */
  stop(options?: { pause?: boolean }): Promise<void>;
  /** Ends every engine at once. */
  forceKill(): void;
};
