// What stands in the place of a service's page while there is a reason not to show it. A feature adds its panel here.

import { type ComponentType, lazy } from 'react';
import type { ServiceRuntimeState } from '../../../shared/services/runtime-state';
import type { ServiceInstance } from '../../../shared/services/service';
import { MovingScreen } from '../../boot/lists/moving-screen';
import { ServiceLockScreen } from '../../boot/lists/service-lock-screen';
import { useAppStore } from '../../state/store/app-store';
import { isServiceLocked } from '../../state/store/selectors';

export type ServicePanel = {
  id: string;
  /** The lowest one that applies is shown. */
  order: number;
  /** Runs as a hook on every render, whatever else applies. */
  useApplies: (service: ServiceInstance) => boolean;
  Screen: ComponentType<{ service: ServiceInstance }>;
};

/** Answers yes or no, so that nothing is drawn again for the rest of the state. */
const whenState =
  (applies: (state: ServiceRuntimeState) => boolean): ServicePanel['useApplies'] =>
  ({ id }) =>
    useAppStore(({ states: { [id]: state } }) => state !== undefined && applies(state));

const panels: readonly ServicePanel[] = [
  {
    id: 'disabled',
    order: 10,
    useApplies: ({ enabled }) => !enabled,
    Screen: lazy(async () => ({ default: (await import('./disabled-panel')).DisabledPanel })),
  },
  {
    id: 'service-locked',
    order: 30,
    useApplies: ({ id }) => useAppStore((state) => isServiceLocked(state, id)),
    Screen: ServiceLockScreen,
  },
  {
    id: 'transfer',
    order: 40,
    useApplies: whenState(({ transfer }) => Boolean(transfer)),
    Screen: MovingScreen,
  },
  {
    id: 'ai-busy',
    order: 50,
    useApplies: whenState(({ aiBusy }) => Boolean(aiBusy)),
    Screen: lazy(async () => ({ default: (await import('./ai-busy-panel')).AiBusyPanel })),
  },
  {
    id: 'sleeping',
    order: 60,
    useApplies: whenState(({ status }) => status === 'hibernated'),
    Screen: lazy(async () => ({ default: (await import('./sleeping-panel')).SleepingPanel })),
  },
  {
    id: 'error',
    order: 70,
    useApplies: whenState(({ status }) => status === 'error'),
    Screen: lazy(async () => ({ default: (await import('./error-panel')).ServiceErrorPanel })),
  },
];

export const SERVICE_PANELS = panels.toSorted((a, b) => a.order - b.order);
