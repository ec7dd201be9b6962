// What the rest of the application may ask of live view.
import type { EventSource } from '../../base/ui-parts/event-sources';
import type { Answering } from '../../base/ui-parts/requests-from';

export type LiveViewService = Omit<Answering<'liveView'>, 'stop'> & {
  /** Answers the page's "liveView:stop": `stop` ends the feature itself. */
  stopSession: Answering<'liveView'>['stop'];
  /** Somebody watches a service. */
  isActive(): boolean;
  readonly onChange: EventSource<'liveView:changed'>;
  start(): void;
  stop(): Promise<void>;
};
