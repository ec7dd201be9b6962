// When the sign-in gate covers the window.
import { lazy } from 'react';
import type { FullScreenSlot } from '../../../../logic/model/full-screen-slot';
import {
  accountStatusResource,
  isSignedOut,
  useAccountStatusPending,
} from '../../../../state/live-resources/account-status';

/**
 * Tells whether the gate has to cover the window, and describes the gate as a full-screen slot
 * whose screen is loaded on first use. The known state decides; without one, the pending flag
 * does.
 */
export function useAccountGateActive(): boolean {
  const isPending = useAccountStatusPending();
  const isShut = accountStatusResource.use(({ data }) => isSignedOut(data));
  // Must be ?? and not ||: a definite false means signed in and has to win over a pending flag
  // that is true.
  return isShut ?? isPending;
}

export const accountGateSlot: FullScreenSlot = {
  id: 'account-gate',
  chrome: 'brand',
  useActive: useAccountGateActive,
  Screen: lazy(async () => ({ default: (await import('./account-gate')).AccountGate })),
};
