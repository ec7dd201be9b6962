// Says why a service cannot share any more.
import { toast } from '../../../../logic/toasts/toast-queue';
import { useAppStore } from '../../../../state/store/app-store';
import { screenShareResource, shareServiceName } from '../screen-share-status';
import { getScreenShareTranslator } from '../screen-share-translator';

/**
 * Compares each status with the one before and raises a toast for a newly blocked service or a
 * switch-off by the server.
 */
const BLOCKED_MS = 15_000;
/**
 * Belongs to the module, not to a component, so remounting can't subscribe twice.
 */
let isWatching = false;

/** Once, for the life of the page. */
export function watchShareNews() {
  if (isWatching) return;
  isWatching = true;
  screenShareResource.store.subscribe(({ data }, { data: before }) => {
    // The first status has nothing to be compared with, so what was already blocked then raises no
    // toast.
    if (!data || !before) return;
    const { t } = getScreenShareTranslator();
    for (const id of data.blocked.filter((blocked) => !before.blocked.includes(blocked))) {
      const service = useAppStore.getState().services.find((known) => known.id === id);
      toast.warning(t('toasts.blockedTitle', { service: shareServiceName({ serviceName: service?.name ?? '' }) }), {
        id: `screen-share-blocked-${id}`,
        description: t('toasts.blockedBody'),
        duration: BLOCKED_MS,
      });
    }
    // Fires on the change to "server" only, not on each later status that still says so.
    if (data.disabledReason === 'server' && before.disabledReason !== 'server') {
      toast.warning(t('toasts.serverOffTitle'), {
        id: 'screen-share-server-off',
        description: t('toasts.serverOffBody'),
      });
    }
  });
}
