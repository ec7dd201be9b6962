// What the rest of the application may ask of ad blocking.
import type { EventSource } from '../../../base/ui-parts/event-sources';
import type { Answering } from '../../../base/ui-parts/requests-from';

export type Blocker = Answering<'privacy'> & {
  readonly onChange: EventSource<'privacy:statsChanged'>;
};
