// What the page knows of live view: the core's status, the history, and the changes that are under way.

import type { ServiceLiveView } from '../../../../shared/services/service';
import type { LiveViewHistoryEntry, LiveViewSessionInfo } from '../../../../shared/sharing/live-view-status';
import { createCoreResource } from '../../../state/live-resources/live-resource';
import { createUiStore } from '../../../state/store/ui-store';

/**
 * Holds the shared state of live view in two places: a resource that follows the core's status,
 * and a UI store for what the page itself tracks. The actions write to both, and components read
 * them through the hooks here, which pick out the part they need. A null history means it was not
 * loaded yet, unlike an empty list.
 */
export type LiveViewState = {
  history: readonly LiveViewHistoryEntry[] | null;
  historyStatus: 'idle' | 'loading' | 'ready' | 'error';
  /** By service. */
  pendingPerms: Readonly<Record<string, ServiceLiveView>>;
  promptDismissed: boolean;
};

export const liveViewResource = createCoreResource('liveView:status', 'liveView:changed');
export const useLiveViewStore = createUiStore<LiveViewState>({
  history: null,
  historyStatus: 'idle',
  pendingPerms: {},
  promptDismissed: false,
});

/**
 * One frozen array serves as the fallback, so the selector returns the same reference while there
 * is no data; a new array per call would look like a change.
 */
const NO_SESSIONS: readonly LiveViewSessionInfo[] = Object.freeze([]);

export const useLiveViewStatus = () => liveViewResource.use(({ data }) => data);
export const useLiveViewSessions = () => liveViewResource.use(({ data }) => data?.sessions ?? NO_SESSIONS);
export const useLiveViewAvailability = () =>
  liveViewResource.use(({ status, data }) => {
    // Data is looked at first, so an error or a load counts just while there is none.
    if (data) return data.available ? 'ready' : 'unavailable';
    return status === 'error' ? 'error' : 'loading';
  });

export const isControlSession = ({ state, mode }: LiveViewSessionInfo) => state === 'authorized' && mode === 'control';
export const isActiveSession = ({ state }: LiveViewSessionInfo) => state === 'authorized';
