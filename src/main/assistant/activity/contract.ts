// What the rest of the application may ask of the activity log.
import type { EventSource } from '../../base/ui-parts/event-sources';
import type { Answering } from '../../base/ui-parts/requests-from';

export type ActivityLog = Answering<'activity'> & {
  /** Tells of each new state of a command. */
  readonly onEntry: EventSource<'activity:entry'>;
};
