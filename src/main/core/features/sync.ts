// Gives sync a place in the application.
import type { SyncService } from '../../online/sync/contract';
import { createSyncSubstitute } from '../../online/sync/substitute';
import { syncUiPart } from '../../online/sync/ui-part';
import type { Feature, FeatureDeps } from './feature';

export function wireSync({ lang }: FeatureDeps): Feature<SyncService, 'sync'> {
  const sync = createSyncSubstitute({ lang });
  return { service: sync, ui: syncUiPart(sync) };
}
