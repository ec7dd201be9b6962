// Whose data this computer holds, and when that puts a screen before everything else.
import { lazy } from 'react';
import type { OwnerChoice } from '../../../../shared/online/owner-status';
import type { FullScreenSlot } from '../../../logic/model/full-screen-slot';
import { getBridge } from '../../../state/bridge/bridge';
import { createCoreResource } from '../../../state/live-resources/live-resource';
import { outcomeOf } from '../account/account-actions';

/**
 * Shares one owner status among the screens and turns a mismatch into a full-screen slot.
 * `resolveOwnerMismatch` sends the user's choice to the core and puts the answer straight into the
 * same resource, so the slot's `useActive` judges by the new state.
 */
export const ownerResource = createCoreResource('owner:status', 'owner:changed');
export const useOwnerStatus = () => ownerResource.use(({ data }) => data);
/**
 * While there is no data yet the optional chain gives undefined, which is not 'mismatch', so the
 * slot stays inactive until a status has arrived.
 */
export const useOwnerMismatchActive = () => ownerResource.use(({ data }) => data?.state === 'mismatch');

/** No, too, while the core cannot say. */
export const readMayAdopt = () =>
  getBridge()
    .invoke('owner:mayAdopt')
    .catch(() => false);

/**
 * The resource is set inside the promise given to `outcomeOf`, so it is updated before a
 * successful outcome is reported, and a rejected call leaves the old status in place.
 */
export const resolveOwnerMismatch = (choice: OwnerChoice) =>
  outcomeOf(getBridge().invoke('owner:resolve', choice).then(ownerResource.set));

/**
 * `lazy` wants a module with a default export, so the named screen is wrapped as one; its code
 * loads when the slot is first drawn.
 */
export const ownerMismatchSlot: FullScreenSlot = {
  id: 'owner-mismatch',
  chrome: 'brand',
  useActive: useOwnerMismatchActive,
  Screen: lazy(async () => ({ default: (await import('./owner-mismatch-screen')).OwnerMismatchScreen })),
};
