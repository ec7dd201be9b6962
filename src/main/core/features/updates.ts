// Gives the updater a place in the application.
import type { UpdateService } from '../../online/updater/contract';
import { createUpdatesSubstitute } from '../../online/updater/substitute';
import { updatesUiPart } from '../../online/updater/ui-part';
import type { Feature, FeatureDeps } from './feature';

export function wireUpdates({ showWindow }: FeatureDeps): Feature<UpdateService, 'updates'> {
  const updates = createUpdatesSubstitute();
  return { service: updates, ui: updatesUiPart(updates, showWindow) };
}
