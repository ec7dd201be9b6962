// What the rest of the application may ask of sync.
import type { EventSource } from '../../base/ui-parts/event-sources';
import type { Answering } from '../../base/ui-parts/requests-from';

export type SyncService = Answering<'sync'> & {
  readonly onChange: EventSource<'sync:statusChanged'>;
};
