// What the rest of the application may ask of the link to the hub.
import type { HubStatus } from '../../../shared/online/hub-status';
import type { EventSource } from '../../base/ui-parts/event-sources';
import type { Answering } from '../../base/ui-parts/requests-from';

export type HubClient = Omit<Answering<'hub'>, 'status'> & {
  status(): HubStatus;
  readonly onChange: EventSource<'hub:statusChanged'>;
};
