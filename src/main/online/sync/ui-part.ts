// What the main window's page asks and hears of sync.
import { requestsFrom } from '../../base/ui-parts/requests-from';
import type { UiPartsOf } from '../../base/ui-parts/ui-parts';
import type { SyncService } from './contract';

export const syncUiPart = (sync: SyncService): UiPartsOf<'sync'> => ({
  sync: { requests: requestsFrom('sync', sync), events: { 'sync:statusChanged': sync.onChange } },
});
