// Who uses a service beside the person in front of this computer.
import type { LiveViewNoticeKind } from '../../../shared/sharing/live-view-vocabulary';
import type { ViewEntry } from './service-view';

export type RemoteUse = {
  /** Somebody watches the service from elsewhere. */
  isWatched: (serviceId: string) => boolean;
  isAnyWatched: () => boolean;
  /** Somebody works in the service from elsewhere. */
  isControlled: (serviceId: string) => boolean;
  notice: (serviceId: string, kind: LiveViewNoticeKind) => void;
  /** Offers a link to the viewer who clicked it. */
  offerUrl: (serviceId: string, address: string, kind: 'popup' | 'external') => void;
};

export type LeaseUse = {
  /** Automation needs the page. */
  isLeased: (serviceId: string) => boolean;
  /** A feature watches the page. */
  isHeldAwake: (serviceId: string) => boolean;
};

type WorkFacts = { leases: Pick<LeaseUse, 'isLeased'>; remote: Pick<RemoteUse, 'isWatched' | 'isControlled'> };

/** Automation or a remote viewer needs the page as it is. */
export const isWorkedIn = ({ id, automation }: ViewEntry, { leases, remote }: WorkFacts) =>
  automation !== null || leases.isLeased(id) || remote.isWatched(id) || remote.isControlled(id);
