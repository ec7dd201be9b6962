// Gives what adapts the services' pages a place in the application. Nobody asks these features anything.
import { createAppearance } from '../../services/page-integration/appearance/appearance';
import { createSiteIcons } from '../../services/page-integration/site-identity/site-icons';
import { createSiteNames } from '../../services/page-integration/site-identity/site-names';
import type { Feature, FeatureDeps } from './feature';

export function wireAppearance({ core, timers, log }: FeatureDeps): Feature<null> {
  const { viewHook } = createAppearance({
    isOwnPage: core.views.isOnServiceHost,
    pageDebugger: core.pageDebugger,
    timers,
    log: log.child('appearance'),
  });
  return { service: null, viewHook };
}

export function wireSiteIcons({ core, timers, log }: FeatureDeps): Feature<null> {
  const { registry, rasterizer } = core;
  const { isOnServiceHost } = core.views;
  const { viewHook } = createSiteIcons({ registry, isOnServiceHost, rasterizer, timers, log: log.child('sites') });
  return { service: null, viewHook };
}

export function wireSiteNames({ core, timers, log }: FeatureDeps): Feature<null> {
  const { registry } = core;
  const { isOnServiceHost } = core.views;
  const { viewHook } = createSiteNames({ registry, isOnServiceHost, timers, log: log.child('sites') });
  return { service: null, viewHook };
}
