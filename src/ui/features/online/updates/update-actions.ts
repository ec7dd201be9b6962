// What the update screens ask of the core. Its pushes bring the new status.
import { attempt } from '../../../logic/actions/attempt';
import { openSettingsAt } from '../../../logic/settings-focus/settings-focus';
import { toast } from '../../../logic/toasts/toast-queue';
import { getBridge } from '../../../state/bridge/bridge';
import { useAppStore } from '../../../state/store/app-store';
import { getUpdatesTranslator } from './update-words';

export const checkForUpdates = () => attempt('toast.error', 'updates:check');
/** An update that is only on offer is downloaded first. */
export const installUpdate = () => attempt('toast.error', 'updates:install');
/** Should it fail, the notice just stays. */
export const markUpdateSeen = (version: string) =>
  void getBridge()
    .invoke('updates:markSeen', version)
    .catch(() => {});
export type RemoteChoice = 'install' | 'later' | 'cancel';

export async function respondRemoteUpdate(choice: RemoteChoice): Promise<boolean> {
  const before = useAppStore.getState().update;
  try {
    const update = await getBridge().invoke('updates:remoteRespond', choice);
    if (useAppStore.getState().update === before) useAppStore.setState({ update }); // else a newer one has come
    return true;
  } catch (error) {
    toast.error(getUpdatesTranslator().t(choice === 'cancel' ? 'countdown.failed' : 'remote.failed'), error);
    return false;
  }
}
export const openUpdatesSettings = () => openSettingsAt('updates');
