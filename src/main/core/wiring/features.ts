// All features of the application. A missing one is played by its substitute, so nothing else asks which of them are
// there. A new feature takes its place in this list and brings everything else from its own folder.

import type { Feature } from '../../services/feature';
import { createAppearance } from '../../services/page-integration/appearance/appearance';
import { createSiteIcons } from '../../services/page-integration/site-identity/site-icons';
import { createSiteNames } from '../../services/page-integration/site-identity/site-names';
import type { Diagnostics } from '../diagnostics/diagnostics';
import type { QuitGate } from '../quit/quit-gate';
import type { Restart } from '../quit/restart';
import type { UpdateInstall } from '../quit/update-install';
import { isSubstitute } from '../substitutes/substitute';
import { createSubstitutes } from '../substitutes/substitutes';
import type { ComposeDeps } from './compose-application';
import type { Core } from './create-core';

/** Everything that a feature can stand on. Each takes what it needs. */
export type FeaturesDeps = ComposeDeps & {
  core: Core;
  gate: QuitGate;
  restart: Restart;
  updateInstall: UpdateInstall;
  /** Before somebody else uses this computer. Fails when something was left behind. */
  wipeLocalData: () => Promise<void>;
  /** They exist before the core, to see how its start goes. */
  diagnostics: Diagnostics;
};
export type Features = ReturnType<typeof createFeatures>;

export function createFeatures({ core, diagnostics, timers, log }: FeaturesDeps) {
  const { settings, lang } = core;
  const sites = { ...core, isOnServiceHost: core.views.isOnServiceHost, timers, log: log.child('sites') };
  const { network, blocker, ...others } = createSubstitutes({ settings, sendToHub() {}, lang, log });
  return {
    // They join each service view in this order: first the way that its requests take.
    network,
    blocker,
    appearance: createAppearance({
      isOwnPage: core.views.isOnServiceHost,
      pageDebugger: core.pageDebugger,
      timers,
      log: log.child('appearance'),
    }),
    ...others,
    diagnostics,
    siteIcons: createSiteIcons(sites),
    siteNames: createSiteNames(sites),
  };
}

/** The same features, seen as what starts and stops. */
export const livesOf = (features: Readonly<Record<string, object>>): Readonly<Record<string, Feature>> => features;

/** They guard who may see and do what, so a release must not go out without them. */
const NEVER_MISSING = [
  'sendGuard',
  'liveView',
  'diagnostics',
  'owner',
  'screenShare',
  'calls',
  'team',
] as const satisfies ReadonlyArray<keyof Features>;

export function checkForRelease(features: Pick<Features, (typeof NEVER_MISSING)[number]>): void {
  const missing = NEVER_MISSING.filter((name) => isSubstitute(features[name]));
  if (missing.length > 0) throw new Error(`build rilis memakai stub kontrak: ${missing.join(', ')}`);
}
