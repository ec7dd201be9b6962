// What the rest of the application may ask of the network profiles.
import type { NetworkProfile, NetworkProfileStatuses } from '../../../shared/privacy/network-profile';
import type { EventSource } from '../../base/ui-parts/event-sources';
import type { Answering } from '../../base/ui-parts/requests-from';

export type NetworkService = Omit<Answering<'network'>, 'list' | 'statuses'> & {
  statuses(): NetworkProfileStatuses;
  list(): readonly NetworkProfile[];
  readonly onChange: EventSource<'network:changed'>;
  readonly onStatusChange: EventSource<'network:statusChanged'>;
};
