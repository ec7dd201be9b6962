// What the rest of the application may ask of team access.
import type { EventSource } from '../../base/ui-parts/event-sources';
import type { Answering } from '../../base/ui-parts/requests-from';

export type TeamService = Answering<'team'> & {
  readonly onChange: EventSource<'team:changed'>;
  start(): void;
  stop(): Promise<void>;
};
