// What the rest of the application may ask of the updater.
import type { EventSource } from '../../base/ui-parts/event-sources';
import type { Answering } from '../../base/ui-parts/requests-from';
import type { HubUpdater } from '../hub/hub-deps';

export type UpdateService = Answering<'updates'> &
  HubUpdater & {
    readonly onChange: EventSource<'updates:statusChanged'>;
    /** Asks for the update screen. */
    readonly onOpenWanted: EventSource<'ui:openUpdates'>;
  };
