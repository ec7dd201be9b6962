// Gives the link to the hub a place in the application.
import type { HubClient } from '../../online/hub/contract';
import { createHubSubstitute } from '../../online/hub/substitute';
import { hubUiPart } from '../../online/hub/ui-part';
import type { Feature, FeatureDeps } from './feature';

export function wireHub({ lang }: FeatureDeps): Feature<HubClient, 'hub'> {
  const hub = createHubSubstitute({ lang });
  return {
    service: hub,
    ui: hubUiPart(hub),
    // Nothing may come in from elsewhere unless all that guards it runs.
    needs: ['team', 'sendGuard', 'liveView', 'screenShare'],
  };
}
