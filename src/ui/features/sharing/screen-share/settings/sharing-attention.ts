// The mark on the settings' tab of screen sharing.
import { screenShareResource } from '../screen-share-status';

export const useSharingAttention = () =>
  screenShareResource.use(({ status, data }) => {
    if (status === 'error' || data?.blocked.length) return 'danger';
    return data?.shares.length ? 'accent' : null;
  });
