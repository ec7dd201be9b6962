// What the update screens ask of the core. Its pushes bring the new status.
import { attempt } from '../../../logic/actions/attempt';
import { openSettingsAt } from '../../../logic/settings-focus/settings-focus';
import { getBridge } from '../../../state/bridge/bridge';

export const checkForUpdates = () => attempt('toast.error', 'updates:check');
/** An update that is only on offer is downloaded first. */
export const installUpdate = () => attempt('toast.error', 'updates:install');
/** Should it fail, the notice just stays. */
export const markUpdateSeen = (version: string) =>
  void getBridge()
    .invoke('updates:markSeen', version)
    .catch(() => {});
export const openUpdatesSettings = () => openSettingsAt('updates');
