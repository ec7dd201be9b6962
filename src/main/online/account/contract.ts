// What the rest of the application may ask of the vendor account.
import type { EventSource } from '../../base/ui-parts/event-sources';
import type { Answering } from '../../base/ui-parts/requests-from';

export type AccountService = Answering<'account'> & {
  readonly onChange: EventSource<'account:changed'>;
};
