// The page's requests about live view. None throws: the caller chooses what to tell.

import type { UiBridge } from '../../../../shared/bridge/ui-bridge';
import type { ServiceLiveView } from '../../../../shared/services/service';
import type { LiveViewRefusalReason, LiveViewStatus } from '../../../../shared/sharing/live-view-status';
import { updateSettings } from '../../../logic/actions/settings';
import { getBridge } from '../../../state/bridge/bridge';
import { cleanErrorText } from '../../../state/bridge/error-text';
import { useAppStore } from '../../../state/store/app-store';
import { setServicesBase } from '../../../state/store/services';
import { liveViewResource, useLiveViewStore } from './live-view-store';

/**
 * Sends the requests about live view to the core and turns their outcome into a result value. Most
 * go through change, which catches what is thrown and asks for a fresh status after a success.
 * Permissions of single services and the history keep their own state in the live view store
 * instead, so that the page can show what is pending or loading. Callers check ok and pass a
 * failure on to the texts.
 */
export type LiveViewFailure = {
  ok: false;
  reason: LiveViewRefusalReason | 'error';
  retryAt?: string | null;
  detail?: string;
};
export type LiveViewActionResult = { ok: true } | LiveViewFailure;
export type LiveViewOptions = Partial<
  Pick<
    LiveViewStatus,
    'allowWhileLocked' | 'relayOnly' | 'inputPolicy' | 'lanDirect' | 'compat' | 'newServicePermission'
  >
>;

const { setState, getState } = useLiveViewStore;
/**
 * The bridge is looked up at the time of the call, not when the module loads.
 */
const invoke: UiBridge['invoke'] = (channel, ...words) => getBridge().invoke(channel, ...words);
const done = () => ({ ok: true }) as const;
/** A missing value is left out of the request. */
const ifGiven = <Value>(value: Value | undefined): [] | [Value] => (value === undefined ? [] : [value]);

/**
 * A refusal by the core comes back as it is, while a thrown error becomes reason 'error' with its
 * cleaned text as detail. Callers therefore need no try of their own.
 */
async function change<Result extends LiveViewActionResult>(
  request: () => Promise<Result>,
): Promise<Result | LiveViewFailure> {
  try {
    const result = await request();
    // Not awaited: the result does not wait for the new status. A refusal changes nothing, so it
    // asks for none.
    if (result.ok) void liveViewResource.refresh();
    return result;
  } catch (error) {
    return { ok: false, reason: 'error', detail: cleanErrorText(error) };
  }
}

export const setLiveViewEnabled = (isOn: boolean, options?: { pin?: string; lockSecret?: string }) =>
  change(() => invoke('liveView:setEnabled', isOn, ...ifGiven(options)));
export const changeLiveViewPin = (current: string, next: string) =>
  change(() => invoke('liveView:changePin', current, next));
export const resetLiveViewPin = (next: string, lockSecret?: string) =>
  change(() => invoke('liveView:resetPin', next, ...ifGiven(lockSecret)));
export const setLiveViewOptions = (options: LiveViewOptions, lockSecret?: string) =>
  change(() => invoke('liveView:setOptions', options, ...ifGiven(lockSecret)));
/**
 * The reply carries no result object, so done supplies the ok that change looks for.
 */
export const pauseLiveViewRemote = (sid: string, isPaused: boolean) =>
  change(() => invoke('liveView:pauseRemote', sid, isPaused).then(done));
/** Without a session: all of them. */
export const stopLiveView = async (sid?: string) =>
  (await change(() => invoke('liveView:stop', ...ifGiven(sid)).then(done))).ok;

export const setAllLiveViewPermissions = (permission: 'view' | 'control') =>
  change(async () => {
    const { changed } = await invoke('liveView:setAllPermissions', permission);
    // The empty handler keeps a failed reload of the list from making the permission change itself
    // look failed.
    await invoke('services:list').then(setServicesBase, () => {}); // the core pushes the list too
    return { ok: true, changed } as const;
  });

export async function setLiveViewPermission(id: string, permission: ServiceLiveView) {
  // The choice is noted before the request, so the page can show it while the core is still
  // working.
  setState(({ pendingPerms }) => ({ pendingPerms: { ...pendingPerms, [id]: permission } }));
  try {
    const changed = await invoke('liveView:setServicePermission', id, permission);
    // The core's answer replaces the one service with the same id; the others keep their place and
    // identity.
    setServicesBase(
      useAppStore.getState().servicesBase.map((service) => (service.id === changed.id ? changed : service)),
    );
    return done();
  } catch (error) {
    return { ok: false, detail: cleanErrorText(error) } as const;
  } finally {
    // Runs after success and failure alike, and reads the store afresh: choices for other services
    // that were added during the wait must stay. On success the list already holds the new value
    // by now.
    const { [id]: _ended, ...pendingPerms } = getState().pendingPerms;
    setState({ pendingPerms });
  }
}

/** An older list stays when it fails. */
export async function loadLiveViewHistory() {
  // A reload with a list at hand keeps its status, so the page does not fall back to a loading
  // state.
  if (getState().history === null) setState({ historyStatus: 'loading' });
  try {
    setState({ history: await invoke('liveView:history'), historyStatus: 'ready' });
  } catch {
    setState(({ history }) => ({ historyStatus: history === null ? 'error' : 'ready' }));
  }
}

export async function clearLiveViewHistory(): Promise<boolean> {
  const { ok } = await change(() => invoke('liveView:clearHistory').then(done));
  // The list is emptied here without asking for it again, and just after the core has agreed.
  if (ok) setState({ history: [], historyStatus: 'ready' });
  return ok;
}

export function dismissLiveViewPermissionsPrompt() {
  // Hides the prompt at once, without waiting for the setting that keeps it hidden later on.
  setState({ promptDismissed: true });
  void updateSettings({ liveView: { permissionsPromptSeen: true } });
}
