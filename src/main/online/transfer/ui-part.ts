// What the main window's page asks and hears of session transfer.
import { requestsFrom } from '../../base/ui-parts/requests-from';
import type { UiPartsOf } from '../../base/ui-parts/ui-parts';
import type { TransferService } from './contract';

export const transferUiPart = (transfer: TransferService): UiPartsOf<'transfer'> => ({
  transfer: {
    requests: requestsFrom('transfer', transfer),
    events: { 'transfer:changed': transfer.onChange, 'transfer:progress': transfer.onProgress },
  },
});
