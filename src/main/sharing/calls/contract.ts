// What the rest of the application may ask of call detection.
import type { Unsubscribe } from '../../../shared/base/event';
import type { CallWire } from '../../../shared/sharing/call-frame';
import type { CallsStatus } from '../../../shared/sharing/call-status';
import type { EventSource } from '../../base/ui-parts/event-sources';
import type { ServiceMessagesDeps } from '../../services/views/messages/service-messages';

export type CallService = NonNullable<ReturnType<ServiceMessagesDeps['calls']>> & {
  status(): CallsStatus;
  /** Brings the service to the front, where the user can answer. */
  open(serviceId: string): void;
  readonly onChange: EventSource<'calls:state'>;
  /** The calls that the hub may hear of. */
  hubSnapshot(): readonly CallWire[];
  onHubSnapshot(listener: () => void): Unsubscribe;
  /** A call rings or goes on in the service. */
  inCall(serviceId: string): boolean;
  /** A call goes on there, and does not only ring. */
  isTalking(serviceId: string): boolean;
  /** Some page uses camera or microphone, or is connected to others. Also known while detection is off. */
  capturing(): boolean;
  start(): void;
  stop(): Promise<void>;
};
