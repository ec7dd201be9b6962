// What the bar above a service lets the user do, and which state it marks. It never reads the title or address of the
// page, which change often; of a locked service it tells nothing about the page at all.
import type { ServiceInstance } from '../../../shared/services/service';
import { serviceStatusKey } from '../../logic/model/service-status';
import type { AppState } from '../../state/store/app-state';
import { isServiceLocked } from '../../state/store/selectors';
import { type TopBarStatus, topBarStatusKey } from './active-service';

export type TopBarFacts = {
  status: TopBarStatus | null;
  canGoBack: boolean;
  canGoForward: boolean;
  canReload: boolean;
  canGoHome: boolean;
  isBusy: boolean;
  /** Where the page is, once it has left the service's own hosts. */
  offHost: string | null;
  /** Where it wants to go, and may not without being asked. */
  heldBackHost: string | null;
  /** Whose window is open above the page. */
  popupHost: string | null;
};

export function resolveTopBarFacts(app: Pick<AppState, 'states' | 'lock'>, service: ServiceInstance): TopBarFacts {
  const runtime = app.states[service.id];
  const isLocked = isServiceLocked(app, service.id);
  const isOpen = service.enabled && !isLocked && !runtime?.transfer;
  const canNavigate = isOpen && runtime?.status !== 'hibernated';
  return {
    status: topBarStatusKey(serviceStatusKey(service, runtime), isLocked),
    canGoBack: canNavigate && runtime?.canGoBack === true,
    canGoForward: canNavigate && runtime?.canGoForward === true,
    canReload: isOpen, // which also wakes a sleeping service
    canGoHome: canNavigate,
    isBusy: isOpen && (runtime?.status === 'loading' || runtime?.error?.retrying === true),
    offHost: (canNavigate && runtime?.offHost) || null,
    heldBackHost: canNavigate && runtime?.heldBack ? new URL(runtime.heldBack).host : null,
    popupHost: (canNavigate && runtime?.popupHost) || null,
  };
}
