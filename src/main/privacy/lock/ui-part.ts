// What the main window's page asks and hears of the app lock.
import { requestsFrom } from '../../base/ui-parts/requests-from';
import type { UiPartsOf } from '../../base/ui-parts/ui-parts';
import type { LockService } from './contract';

export const lockUiPart = (lock: LockService): UiPartsOf<'lock'> => ({
  lock: { requests: requestsFrom('lock', lock), events: { 'lock:changed': lock.onChange } },
});
