// What services share at the moment, and the way to end it.
import type { ScreenShareView } from '../../../../shared/sharing/screen-share';
import { toast } from '../../../logic/toasts/toast-queue';
import { getBridge } from '../../../state/bridge/bridge';
import { createCoreResource } from '../../../state/live-resources/live-resource';
import { getScreenShareTranslator } from './screen-share-translator';

export const screenShareResource = createCoreResource('screenShare:status', 'screenShare:state');

const NO_SHARES: readonly ScreenShareView[] = Object.freeze([]);

export const useScreenShares = () => screenShareResource.use(({ data }) => data?.shares ?? NO_SHARES);
export const shareServiceName = ({ serviceName }: Pick<ScreenShareView, 'serviceName'>) => serviceName || '—';

/** One share by its id, or "all". Works while the application is locked, too. */
export async function stopScreenShare(target: string) {
  try {
    await getBridge().invoke('screenShare:stop', target);
  } catch (error) {
    toast.error(getScreenShareTranslator().t('banner.stopFailed'), error);
  }
}
