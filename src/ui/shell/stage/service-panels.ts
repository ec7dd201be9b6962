// What stands in the place of a service's page while there is a reason not to show it. A feature adds its panel here.

import { type ComponentType, lazy } from 'react';
import type { ServiceRuntimeState } from '../../../shared/services/runtime-state';
import type { ServiceInstance } from '../../../shared/services/service';
import { useAppStore } from '../../state/store/app-store';
import { isServiceLocked } from '../../state/store/selectors';

export type ServicePanel = {
  id: string;
  /** Runs as a hook on every render, whatever else applies. */
  useApplies: (service: ServiceInstance) => boolean;
  Screen: ComponentType<{ service: ServiceInstance }>;
  /** What is typed is for the panel itself, not for the page. */
  hasKeys?: true;
};

/** Answers yes or no, so that nothing is drawn again for the rest of the state. */
const whenState =
  (applies: (state: ServiceRuntimeState) => boolean): ServicePanel['useApplies'] =>
  ({ id }) =>
    useAppStore(({ states: { [id]: state } }) => state !== undefined && applies(state));

/** The first one that applies is shown. */
export const SERVICE_PANELS: readonly ServicePanel[] = [
  {
    id: 'disabled',
    useApplies: ({ enabled }) => !enabled,
    Screen: lazy(async () => ({ default: (await import('./disabled-panel')).DisabledPanel })),
  },
  {
    id: 'service-locked',
    useApplies: ({ id }) => useAppStore((state) => isServiceLocked(state, id)),
    Screen: lazy(async () => ({
      default: (await import('../../features/privacy/lock/service-lock-screen')).ServiceLockScreen,
    })),
    hasKeys: true,
  },
  {
    id: 'transfer',
    useApplies: whenState(({ transfer }) => Boolean(transfer)),
    Screen: lazy(async () => ({
      default: (await import('../../features/online/transfer/moving-screen')).MovingScreen,
    })),
  },
  {
    id: 'ai-busy',
    useApplies: whenState(({ aiBusy }) => Boolean(aiBusy)),
    Screen: lazy(async () => ({ default: (await import('./ai-busy-panel')).AiBusyPanel })),
  },
  {
    id: 'sleeping',
    useApplies: whenState(({ status }) => status === 'hibernated'),
    Screen: lazy(async () => ({ default: (await import('./sleeping-panel')).SleepingPanel })),
  },
  {
    id: 'error',
    useApplies: whenState(({ status }) => status === 'error'),
    Screen: lazy(async () => ({ default: (await import('./error-panel')).ServiceErrorPanel })),
  },
];
