// What the rest of the application may ask of the owner gate.
import { attempt } from '../../../shared/base/attempt';
import type { Unsubscribe } from '../../../shared/base/event';
import type { OwnerChoice, OwnerState } from '../../../shared/online/owner-status';

/** Knows whose data this computer holds. */
export type OwnerGate = {
  state(): OwnerState;
  hint(): string | null;
  /** An account has signed in, and it is not yet known whether the data is its own. */
  awaitingEvaluation(): boolean;
  /** Whether the choice to adopt the data is open: the server says that it can be nobody else's. */
  mayAdopt(): Promise<boolean>;
  resolve(choice: OwnerChoice): Promise<void>;
  onChange(listener: () => void): Unsubscribe;
};

/** While this holds, nothing may open the local data. */
export const ownerBlocks = (gate: Pick<OwnerGate, 'state' | 'awaitingEvaluation'>): boolean =>
  attempt(
    () => gate.state() === 'mismatch' || gate.awaitingEvaluation(),
    () => true,
  );
