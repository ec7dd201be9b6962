// Gives session transfer a place in the application.
import type { TransferService } from '../../online/transfer/contract';
import { createTransferSubstitute } from '../../online/transfer/substitute';
import { transferUiPart } from '../../online/transfer/ui-part';
import type { Feature, FeatureDeps } from './feature';

export function wireTransfer({ lang }: FeatureDeps): Feature<TransferService, 'transfer'> {
  const transfer = createTransferSubstitute({ lang });
  return { service: transfer, ui: transferUiPart(transfer) };
}
