// What the rest of the application may ask of the owner gate.
import type { Unsubscribe } from '../../../shared/base/event';

/** Knows whose data this computer holds. */
export type OwnerGate = {
  state(): unknown;
  hint(): unknown;
  /** It is not yet known whose the data is. */
  awaitingEvaluation(): boolean;
  resolve(choice: 'wipe' | 'signout'): unknown;
  onChange(listener: () => void): Unsubscribe;
};
