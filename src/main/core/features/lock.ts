// Gives the app lock a place in the application.
import type { LockService } from '../../privacy/lock/contract';
import { createLockSubstitute } from '../../privacy/lock/substitute';
import { lockUiPart } from '../../privacy/lock/ui-part';
import type { Feature, FeatureDeps } from './feature';

export function wireLock({ lang }: FeatureDeps): Feature<LockService, 'lock'> {
  const lock = createLockSubstitute({ lang });
  return { service: lock, ui: lockUiPart(lock) };
}
