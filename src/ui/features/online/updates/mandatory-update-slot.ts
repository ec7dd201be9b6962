// When a version that the vendor no longer serves covers the window.
import { lazy } from 'react';
import type { FullScreenSlot } from '../../../logic/model/full-screen-slot';
import { accountStatusResource } from '../../../state/live-resources/account-status';
import { useAppStore } from '../../../state/store/app-store';

export function useMandatoryUpdateActive(): boolean {
  const isMandatory = useAppStore(({ update }) => update.mandatory === true);
  const isRequired = accountStatusResource.use(({ data }) => data?.updateRequired === true);
  return isMandatory || isRequired;
}

export const mandatoryUpdateSlot: FullScreenSlot = {
  id: 'mandatory-update',
  chrome: 'brand',
  useActive: useMandatoryUpdateActive,
  Screen: lazy(async () => ({ default: (await import('./mandatory-update-screen')).MandatoryUpdateScreen })),
};
