// Whether an assistant is linked to this computer at all, connected or not.
import type { HubStatus } from '../../../shared/online/hub-status';

export const isHubLinked = ({ connection }: Pick<HubStatus, 'connection'>) =>
  connection !== 'unpaired' && connection !== 'revoked';

/** Also knows under which name. */
export const isHubPaired = (hub: Pick<HubStatus, 'connection' | 'device'>) => hub.device !== null && isHubLinked(hub);
