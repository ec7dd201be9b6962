// What the send guard allows in each service at the moment.
import { createCoreResource } from './live-resource';

export const sendGuardResource = createCoreResource('sendGuard:status', 'sendGuard:changed');
export const useSendGuardStatus = () => sendGuardResource.use(({ data }) => data);
