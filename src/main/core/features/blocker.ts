// Gives ad blocking a place in the application.
import type { Blocker } from '../../services/page-integration/blocking/contract';
import { createBlockerSubstitute } from '../../services/page-integration/blocking/substitute';
import { blockerUiPart } from '../../services/page-integration/blocking/ui-part';
import type { Feature } from './feature';

export function wireBlocker(): Feature<Blocker, 'privacy'> {
  const blocker = createBlockerSubstitute();
  return { service: blocker, ui: blockerUiPart(blocker) };
}
