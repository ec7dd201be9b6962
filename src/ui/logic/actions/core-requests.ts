// The smaller things that the shell asks of the core: find in page, downloads, hub, activity, updates, the app itself.
import type { PairResult } from '../../../shared/online/hub-status';
import { getBridge } from '../../state/bridge/bridge';
import { cleanErrorText } from '../../state/bridge/error-text';
import { addEarlierActivity, setActivity } from '../../state/store/activity';
import { useAppStore } from '../../state/store/app-store';
import { getTranslator } from '../../texts/ui-translator';
import { toast } from '../toasts/toast-queue';
import { attempt } from './attempt';

export type FindOptions = { forward?: boolean; findNext?: boolean; matchCase?: boolean };

/** Answers the number that the results of this search will carry. */
export const startFind = (text: string, options: FindOptions = {}): Promise<number | null> =>
  getBridge()
    .invoke('find:start', text, options)
    .catch(() => null);

/**
 * A failure is dropped without a toast, and the promise resolves either way.
 */
export async function stopFind(action: 'clearSelection' | 'keepSelection' | 'activateSelection') {
  await getBridge()
    .invoke('find:stop', action)
    .catch(() => {});
}

const DOWNLOAD_CHANNELS = {
  open: 'downloads:open',
  showInFolder: 'downloads:showInFolder',
  cancel: 'downloads:cancel',
} as const;

/**
 * Only opening has a failure text of its own; the other two actions share the general one. The
 * caller does not learn the outcome.
 */
export async function downloadAction(action: keyof typeof DOWNLOAD_CHANNELS, id: string) {
  await attempt(action === 'open' ? 'downloads.openFailed' : 'toast.error', DOWNLOAD_CHANNELS[action], id);
}
export const clearDownloads = () => attempt('toast.error', 'downloads:clear');

/**
 * A rejected request becomes an ordinary failed result, so the caller handles one shape and shows
 * the message itself. No toast appears here.
 */
export const pairHub = (code: string): Promise<PairResult> =>
  getBridge()
    .invoke('hub:pair', code)
    .catch((error: unknown) => ({ ok: false, error: 'network', message: cleanErrorText(error) }));

/**
 * A failure has already been reported by attempt, so only success needs a toast here.
 */
export async function unpairHub(): Promise<boolean> {
  const isDone = await attempt('toast.error', 'hub:unpair');
  if (isDone) toast.success(getTranslator().t('settings.ai.unpaired'));
  return isDone;
}
export const reconnectHub = () => attempt('toast.error', 'hub:reconnect');

export async function clearActivity(): Promise<boolean> {
  // The list must be read before it is emptied, as it is the only copy to restore from.
  const { activity } = useAppStore.getState();
  // The log looks empty at once, before the core has agreed.
  setActivity([]);
  const isDone = await attempt('toast.error', 'activity:clear');
  if (isDone) {
    toast.success(getTranslator().t('activity.cleared'));
    return true;
  }
  // This adds the old entries to the present list instead of setting it, so an entry that came in
  // during the request is kept.
  addEarlierActivity(activity); // commands go on while the core answers
  return false;
}

export const checkForUpdates = () => attempt('toast.error', 'updates:check');
export const installUpdate = () => attempt('toast.error', 'updates:install');
export const openInBrowser = (url: string) => attempt('toast.error', 'app:openExternal', url);
export const relaunchApp = () => attempt('toast.error', 'app:relaunch');
/**
 * Unlike a failed relaunch, a failed quit is not reported.
 */
export const quitApp = () =>
  getBridge()
    .invoke('app:quit')
    .catch(() => {});
