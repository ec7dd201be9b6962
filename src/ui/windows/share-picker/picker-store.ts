// What the picker shows, and what its buttons do. The core closes the window when the question is over.
import type { ScreenShareSourceKind } from '../../../shared/sharing/call-contract';
import type {
  PickerBridge,
  ScreenSharePickerRequest,
  ScreenShareRefusal,
  ScreenShareSourceList,
} from '../../../shared/sharing/screen-share';
import { createUiStore } from '../../state/store/ui-store';

export type PickerNotice = 'selectionLost' | 'chooserCancelled' | 'chooserRefused' | ScreenShareRefusal | 'failed';
export type PickerTab = {
  /** Null: not loaded yet. */
  list: ScreenShareSourceList | null;
  hasFailed: boolean;
  /** The token of a source. */
  selected: string | null;
};
export type PickerState = {
  request: ScreenSharePickerRequest | null;
  tab: ScreenShareSourceKind;
  tabs: Readonly<Record<ScreenShareSourceKind, PickerTab>>;
  notice: PickerNotice | null;
  isChooserOpen: boolean;
  isSharing: boolean;
};

/**
 * Shared by the tabs, so it is frozen; changeTab copies it instead of writing to it.
 */
const EMPTY: PickerTab = Object.freeze({ list: null, hasFailed: false, selected: null });
const RETRY_MS = 5_000;

export const usePicker = createUiStore<PickerState>({
  request: null,
  tab: 'screen',
  tabs: { screen: EMPTY, window: EMPTY, service: EMPTY },
  notice: null,
  isChooserOpen: false,
  isSharing: false,
});

export const currentTab = ({ tabs, tab }: PickerState) => tabs[tab];
/**
 * A token counts only while the tab's list holds it; otherwise the answer is null, and there is
 * nothing to share.
 */
export const selectedSource = (state: PickerState) => {
  const { list, selected } = currentTab(state);
  return list?.sources.find(({ token }) => token === selected) ?? null;
};

export type PickerActions = ReturnType<typeof createPickerActions>;

/**
 * The refresh timer belongs to this call, while the state lives in the one usePicker store.
 */
export function createPickerActions(bridge: PickerBridge) {
  const { getState, setState } = usePicker;
  let refresh: ReturnType<typeof setTimeout> | undefined;

  // Merges into the newest state, so that changes made to other tabs during a wait are kept.
  const changeTab = (tab: ScreenShareSourceKind, change: Partial<PickerTab>) =>
    setState(({ tabs }) => ({ tabs: { ...tabs, [tab]: { ...tabs[tab], ...change } } }));

  /** Only while somebody looks at them. */
  async function loadServices() {
    // Comes before the check, so that leaving the service tab also ends the refreshing, as openTab
    // calls this for any tab.
    clearTimeout(refresh);
    const { request, tab } = getState();
    if (!request || tab !== 'service') return;
    const list = await bridge.invoke('screenShare:sources', request.requestId, 'service').catch(() => null);
    // Read again after the wait, as the person may have picked another source in the meantime.
    const { list: known, selected } = getState().tabs.service;
    if (list) {
      const isSelectionLost = selected !== null && !list.sources.some(({ token }) => token === selected);
      changeTab('service', { list, hasFailed: false, ...(isSelectionLost && { selected: null }) });
      if (isSelectionLost) setState({ notice: 'selectionLost' });
    } else if (!known) changeTab('service', { hasFailed: true });
    // Calls may overlap, for example through retry, and each sets a timer at its end; clearing
    // here leaves just the last one.
    clearTimeout(refresh);
    // The answer names the time until the next load; after a failure it is 5 seconds.
    refresh = setTimeout(loadServices, list?.nextRefreshMs ?? RETRY_MS);
  }

  return Object.freeze({
    start: () => bridge.on('screenShare:request', (request) => setState({ request })),
    openTab(tab: ScreenShareSourceKind) {
      setState({ tab, notice: null });
      void loadServices();
    },
    retry: () => void loadServices(),
    select(token: string) {
      changeTab(getState().tab, { selected: token });
      setState({ notice: null });
    },
    /** The browser's own chooser knows the screens and windows. */
    async pickSystem() {
      // The tab is held from here on: the answer belongs to it even if another one is opened while
      // the chooser is up.
      const { request, tab, isChooserOpen } = getState();
      if (!request || isChooserOpen) return;
      setState({ isChooserOpen: true, notice: null });
      const list = await bridge.invoke('screenShare:sources', request.requestId, tab).catch(() => null);
      setState({ isChooserOpen: false });
      // The first source counts as the pick. Without one an earlier choice stays, and just a
      // notice appears.
      const [source] = list?.sources ?? [];
      if (list && source) {
        changeTab(tab === 'screen' ? 'window' : 'screen', EMPTY); // there is one choice for both
        changeTab(tab, { list, selected: source.token });
      } else setState({ notice: list?.state === 'unavailable' ? 'chooserRefused' : 'chooserCancelled' });
    },
    async share() {
      const { request, isSharing } = getState();
      const token = selectedSource(getState())?.token;
      if (!request || !token || isSharing) return;
      setState({ isSharing: true, notice: null });
      const { requestId } = request;
      const answer = await bridge.invoke('screenShare:choose', { requestId, token }).catch(() => null);
      // isSharing stays true, which keeps the footer's buttons off until then.
      if (answer?.ok) return; // the window closes
      setState({ isSharing: false, notice: answer?.reason ?? 'failed' });
      // The other refusals leave the list and the choice for another try. An invalid source
      // empties the tab, and the reload that follows has an effect only on the service tab.
      if (answer?.reason !== 'invalid_source') return;
      changeTab(getState().tab, EMPTY);
      void loadServices();
    },
    cancel() {
      const { request } = getState();
      if (request) bridge.invoke('screenShare:cancel', request.requestId).catch(() => {}); // it is over already
    },
  });
}
