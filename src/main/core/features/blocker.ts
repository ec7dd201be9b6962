// Gives ad blocking a place in the application.
import { join } from 'node:path';
import { createPrivacyService } from '../../services/page-integration/blocking/privacy-service';
import { blockerUiPart } from '../../services/page-integration/blocking/ui-part';
import type { Feature, FeatureDeps } from './feature';

export function wireBlocker({ host: { app }, core, timers, log }: FeatureDeps): Feature<null, 'privacy'> {
  const blocker = createPrivacyService({
    settings: core.settings,
    registry: core.registry,
    resourcesDir: app.resourcesFolder ?? join(app.appFolder, 'resources'),
    reloadService: core.views.reloadForChange,
    timers,
    log: log.child('privacy'),
  });
  const { hook, start, stop } = blocker;
  // The service is null because the blocker offers other features nothing to call: the page
  // reaches it through `ui` and the service views through `viewHook`, which VIEW_HOOK_ORDER puts
  // right after the network's.
  return { service: null, ui: blockerUiPart(blocker), viewHook: hook, start, stop };
}
