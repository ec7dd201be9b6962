// What the rest of the application may ask of session transfer.
import type { EventSource } from '../../base/ui-parts/event-sources';
import type { Answering } from '../../base/ui-parts/requests-from';

export type TransferService = Answering<'transfer'> & {
  readonly onChange: EventSource<'transfer:changed'>;
  readonly onProgress: EventSource<'transfer:progress'>;
};
