// How sync is going on this computer.
import { createCoreResource } from '../../../state/live-resources/live-resource';

export const syncStatusResource = createCoreResource('sync:status', 'sync:statusChanged');

export const useSyncAttention = () => syncStatusResource.use(({ data }) => (data?.state === 'error' ? 'danger' : null));
