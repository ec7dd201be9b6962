// What the rest of the application may ask of the updater.
import type { UpdateStatus } from '../../../shared/online/update-status';
import type { EventSource } from '../../base/ui-parts/event-sources';
import type { Answering } from '../../base/ui-parts/requests-from';
import type { HubUpdater } from '../hub/hub-deps';

export type UpdateService = Omit<Answering<'updates'>, 'status'> &
  HubUpdater & {
    status(): UpdateStatus;
    /** The vendor serves nothing older; null lifts that. */
    requireVersion(version: string | null): void;
    noteLatestVersion(version: string | null): void;
    /** How the window comes up after an installation that nobody saw; null as ever. */
    startState(): 'hidden' | 'minimized' | null;
    readonly onChange: EventSource<'updates:statusChanged'>;
    /** Asks for the update screen. */
    readonly onOpenWanted: EventSource<'ui:openUpdates'>;
  };
