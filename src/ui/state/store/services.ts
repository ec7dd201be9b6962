// Changes to the services slice: list, catalog, runtime states and the active service.
import type { PublicCatalogEntry } from '../../../shared/services/catalog';
import type { ServiceRuntimeStates } from '../../../shared/services/runtime-state';
import type { AiPermissions, ServiceInstance, ServicePatch } from '../../../shared/services/service';
import { applyServicePatch, resolveWebPermissions } from '../../../shared/services/service-options';
import type { AppState, ServiceChange } from './app-state';
import { useAppStore } from './app-store';
import { applyListChange } from './list-changes';
import { foldPending, withoutPending } from './pending';
import { mergeServiceStates } from './service-states';

type ServiceList = readonly ServiceInstance[];

/**
 * No patch stays undefined instead of becoming a full set of permissions. Since ?? passes over
 * only null and undefined, an explicit false is kept: { read: true, send: true } patched with {
 * send: false } gives { read: true, send: false }.
 */
const overPermissions = (current: AiPermissions, patch: ServicePatch['ai']) =>
  patch && { read: patch.read ?? current.read, send: patch.send ?? current.send };

/** What the core will make of the patch: a permission that it does not name stays as it is. */
const applyPatch = (service: ServiceInstance, { ai, web, ...patch }: ServicePatch) =>
  applyServicePatch(service, {
    ...patch,
    ai: overPermissions(service.ai, ai),
    web: overPermissions(resolveWebPermissions(service), web),
  });

/**
 * The visible list is worked out anew from the confirmed one each time, never edited in place, so
 * dropping a pending change needs no undo step. All three fields are returned together, to keep
 * the list in step with its two sources.
 */
const shown = ({ servicesBase, servicesPending }: Pick<AppState, 'servicesBase' | 'servicesPending'>) => ({
  servicesBase,
  servicesPending,
  services: foldPending(servicesBase, servicesPending, (list, change) => applyListChange(list, change, applyPatch)),
});

export const setCatalog = (catalog: readonly PublicCatalogEntry[]) => useAppStore.setState({ catalog });

export const setServicesBase = (servicesBase: ServiceList) =>
  useAppStore.setState(({ servicesPending }) => shown({ servicesBase, servicesPending }));

/**
 * The change goes to the end because `foldPending` applies the oldest first. The caller must hand
 * the same `seq` to `resolveServiceOp`, or the change stays on top of every later list.
 */
export const pushServiceOp = (seq: number, change: ServiceChange) =>
  useAppStore.setState(({ servicesBase, servicesPending }) =>
    shown({ servicesBase, servicesPending: [...servicesPending, { seq, change }] }),
  );

/** Without an update of the confirmed list the change disappears again. */
export const resolveServiceOp = (seq: number, updateBase: (list: ServiceList) => ServiceList = (list) => list) =>
  useAppStore.setState(({ servicesBase, servicesPending }) =>
    shown({ servicesBase: updateBase(servicesBase), servicesPending: withoutPending(servicesPending, seq) }),
  );

/**
 * When the merge answers the record already held, the state itself is returned, and the store then
 * notifies no subscriber.
 */
export const setStates = (next: ServiceRuntimeStates) =>
  useAppStore.setState((state) => {
    const states = mergeServiceStates(state.states, next);
    return states === state.states ? state : { states };
  });

/**
 * A confirmed id replaces the shown one too, even where the user has since chosen another service.
 */
export const setActiveBase = (id: string | null) => useAppStore.setState({ activeBase: id, activeId: id });
/**
 * Leaves `activeBase` alone, since that is where `revertActive` goes back to. With base 'a' and
 * choice 'b', `revertActive('b')` shows 'a' again; if the user has moved on to 'c', it does
 * nothing.
 */
export const setActiveOptimistic = (activeId: string | null) => useAppStore.setState({ activeId });

/** Takes the choice back, unless the user has already made another. */
export const revertActive = (id: string | null) =>
  useAppStore.setState((state) => (state.activeId === id ? { activeId: state.activeBase } : state));
