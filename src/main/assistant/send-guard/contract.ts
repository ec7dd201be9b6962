// What the rest of the application may ask of the send guard.
import type { SendGuardStatus } from '../../../shared/assistant/send-guard-status';
import type { Unsubscribe } from '../../../shared/base/event';
import type { InventoryExtras } from '../../../shared/online/inventory';
import type { Answering } from '../../base/ui-parts/requests-from';
import type { AutomationRunReport } from './health-tracker';
import type { GuardCommand, RestrictionReason, SendGuardRejection, SendGuardTicket, SendOrigin } from './send-ticket';

export type SendGuard = Omit<Answering<'sendGuard'>, 'status'> & {
  status(): SendGuardStatus;
  /** May wait for the user's approval and for a pause between sends. Fails only when the signal aborts. */
  preflight(
    command: GuardCommand,
    origin: SendOrigin,
    signal: AbortSignal,
  ): Promise<SendGuardTicket | SendGuardRejection>;
  /** This command's message stands on the screen for the user's approval. */
  awaitsUser(commandId: string): boolean;
  /**
   * Whoever asked for this message has left; the user should know before they approve it. Answers whether it is the
   * user's to decide, or they have approved it already.
   */
  noteAbandoned(commandId: string): boolean;
  /** The name of the chat with this number or username. */
  noteChatName(id: string, to: string, name: string): void;
  readsAllowed(id: string): boolean;
  eventsAllowed(id: string): boolean;

  /** An "automation_policy" frame; it is checked here again. */
  applyPolicy(frame: unknown): void;
  /** Somebody wrote in this chat at this time. */
  observeIncoming(id: string, chatRef: string, at: number): void;
  reportRestriction(id: string, reason: RestrictionReason): void;
  recordAutomation(id: string, report: AutomationRunReport): void;
  inventoryExtras(id: string): InventoryExtras;

  /** The status and the inventory's extras are to be read again. */
  onChange(listener: () => void): Unsubscribe;
  clearLocalData(): Promise<void>;
  start(): void;
  stop(): Promise<void>;
};
