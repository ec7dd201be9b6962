// What the rest of the application may ask of the send guard.
import type { Unsubscribe } from '../../../shared/base/event';
import type { EventSource } from '../../base/ui-parts/event-sources';
import type { Answering } from '../../base/ui-parts/requests-from';

export type SendGuard = Answering<'sendGuard'> & {
  /** The status is to be read again. */
  onChange(listener: () => void): Unsubscribe;
  readonly onApprovalRequest: EventSource<'sendGuard:approvalRequest'>;
  start(): void;
  stop(): Promise<void>;
};
