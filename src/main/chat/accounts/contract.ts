// What the rest of the application may ask of the built-in chat.
import type { EventSource } from '../../base/ui-parts/event-sources';
import type { RequestsOf } from '../../base/ui-parts/request-handlers';

/** It has so many operations that they are called like the requests themselves. */
export type HvChatManager = RequestsOf<'chatSession' | 'chatAccounts'> & {
  /** Chats or keys lie on the disk. Must answer before `start`. */
  hasLocalData(): boolean;
  applyConfigChatBeta(limits: { accountsMax: number; quotaOpen: boolean }): void;
  /** Asks the account API whether the logins of the further chat accounts still hold. */
  validateLogins(reason: 'config'): Promise<void>;
  badgeCount(): number;
  /** Something waits for the user that is not an unread message. */
  noticePending(): boolean;
  readonly onChange: EventSource<'hvchat:changed'>;
  readonly onEvent: EventSource<'hvchat:event'>;
  readonly onOpenRequest: EventSource<'hvchat:open'>;
  readonly onAccounts: EventSource<'hvchat:accounts'>;
  start(): void;
  stop(): Promise<void>;
};
