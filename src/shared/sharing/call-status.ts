// What the window knows of the calls in the services' pages.
import type { CallDirection, CallEndedReason, CallKind, CallState } from './call-contract';

export type CallView = {
  readonly id: string;
  readonly instanceId: string;
  readonly serviceType: string;
  readonly serviceName: string;
  readonly state: CallState;
  readonly kind: CallKind;
  readonly direction: CallDirection;
  /** The time of day at which this state began, in milliseconds. */
  readonly since: number;
  /** Null until the call has ended. */
  readonly endedReason: CallEndedReason | null;
  /** Null also while nobody may read it on the screen. */
  readonly caller: string | null;
};

export type CallsStatus = {
  /** False without call detection. */
  readonly available: boolean;
  readonly enabled: boolean;
  readonly calls: readonly CallView[];
};
