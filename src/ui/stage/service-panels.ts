// What stands in the place of a service's page while there is a reason not to show it. A feature adds its panel here.
import type { ComponentType } from 'react';
import type { ServiceRuntimeState } from '../../shared/runtime-state';
import type { ServiceInstance } from '../../shared/service';
import { isServiceLocked } from '../actions/selectors';
import { useAppStore } from '../store/app-store';
import { AiBusyPanel } from './ai-busy-panel';
import { ServiceErrorPanel } from './error-panel';
import { SleepingPanel } from './sleeping-panel';
import { DisabledPanel, ServiceLockedPanel, TransferPanel } from './unavailable-panels';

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
  { id: 'disabled', order: 10, useApplies: ({ enabled }) => !enabled, Screen: DisabledPanel },
  {
    id: 'service-locked',
    order: 31,
    useApplies: ({ id }) => useAppStore((state) => isServiceLocked(state, id)),
    Screen: ServiceLockedPanel,
  },
  { id: 'transfer', order: 41, useApplies: whenState(({ transfer }) => Boolean(transfer)), Screen: TransferPanel },
  { id: 'ai-busy', order: 50, useApplies: whenState(({ aiBusy }) => Boolean(aiBusy)), Screen: AiBusyPanel },
  { id: 'sleeping', order: 60, useApplies: whenState(({ status }) => status === 'hibernated'), Screen: SleepingPanel },
  { id: 'error', order: 70, useApplies: whenState(({ status }) => status === 'error'), Screen: ServiceErrorPanel },
];

export const SERVICE_PANELS = panels.toSorted((a, b) => a.order - b.order);
