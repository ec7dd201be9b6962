// Which account the slot holds now, and whether it may use the chat as far as this computer can tell.
import { attempt } from '../../../../shared/base/attempt';
import { ownerBlocks } from '../../../online/owner/contract';
import type { HvChatSessionDeps } from '../contract';
import type { SlotLife } from './slot-life';
import type { SlotState } from './slot-state';

export type SlotAccount = ReturnType<typeof createSlotAccount>;
export type SlotAccountDeps = Pick<HvChatSessionDeps, 'account' | 'owner' | 'suspended'> & {
  life: Pick<SlotLife, 'isStarted' | 'mayRun'>;
  state: Pick<SlotState, 'read'>;
};

export function createSlotAccount({ account, owner, suspended, life, state }: SlotAccountDeps) {
  const signedIn = () =>
    attempt(
      () => account.state().signedInId || null,
      () => null,
    );

  return Object.freeze({
    signedIn,
    dataVersion: () =>
      attempt(
        () => account.state().dataVersion,
        () => 0,
      ),
    /** Whose chat runs here if the server lets it; null when none can. */
    candidate: () => (life.mayRun() && state.read().available && !ownerBlocks(owner) ? signedIn() : null),
    /** The login rests for now, and the account comes back. */
    isSuspended: () =>
      life.mayRun() &&
      signedIn() === null &&
      !ownerBlocks(owner) &&
      attempt(
        () => suspended?.() === true,
        () => false,
      ),
    isApiAllowed: () => state.read().available && life.isStarted() && signedIn() !== null,
  });
}
