// Puts the parts of the application together: the core, the features on it, and the desktop around them. Nothing acts
// yet, so all of it is there before the browser is.
import type { Host } from '../../../host/api';
import { PRODUCTION_API_URL } from '../../../shared/base/identifiers';
import type { TestOverrides } from '../../base/development/test-overrides';
import type { Logger } from '../../base/logging/log';
import type { SettingsService } from '../../base/settings/settings-service';
import type { Timers } from '../../base/timing/timers';
import type { Push } from '../../base/ui-parts/event-pusher';
import type { MainWindowController } from '../../desktop/window/main-window';
import { createDiagnostics } from '../diagnostics/diagnostics';
import type { FaultSource } from '../diagnostics/faults';
import type { Notices } from '../guards/notices';
import { createQuitGate } from '../quit/quit-gate';
import { createRestart } from '../quit/restart';
import { createSaving } from '../quit/saving';
import { createUpdateInstall } from '../quit/update-install';
import { wipeLocalData } from '../quit/wipe-local-data';
import type { SecondStart } from '../startup/second-start';
import { createCore } from './create-core';
import { createDesktopParts, type DesktopParts } from './desktop-parts';
import { createFeatures, type Features, livesOf } from './features';

export type ComposeDeps = {
  host: Host;
  environment: Readonly<Record<string, string | undefined>>;
  overrides: TestOverrides;
  userData: string;
  logsFolder: string;
  settings: SettingsService;
  notices: Notices;
  faults: FaultSource;
  secondStart: SecondStart;
  push: Push;
  /** Null until it is made. */
  mainWindow: () => MainWindowController | null;
  timers: Timers;
  log: Logger;
};
export type ComposedApplication = ReturnType<typeof composeApplication>;

export function composeApplication(deps: ComposeDeps) {
  const { host, environment, overrides, secondStart, timers, log } = deps;
  const gate = createQuitGate(host);
  const restart = createRestart({ ...host, environment, log: log.child('relaunch') });
  const restartNow = () => gate.quitThrough({ prepare: restart.schedule });

  const diagnostics = createDiagnostics({
    ...deps,
    fetch: (address, options) => host.session('').fetch(address, options),
    isTest: overrides.e2e,
    account: { apiOrigin: PRODUCTION_API_URL, accessToken: async () => null },
    services: () => core.registry.list(),
    ownerState: () => features.owner.state(),
    signIns: () => core.signIns.info.summaryByType(),
    selectors: () => ({}),
    wasChatUsed: () => false,
    dialogGate: {
      closed: () => features.privacyScreen.isActive(),
      onChange: (listener) => core.dialogGate.onChange(listener),
    },
    restart: restartNow,
    log: log.child('diagnostics'),
  });
  diagnostics.watchRun(); // a start that breaks is told by the next one

  const core = createCore({
    ...deps,
    log: log.child('core'),
    features: () => features,
    viewHooks: () => Object.values(livesOf(features)).flatMap((feature) => feature.viewHook ?? []),
    desktop: () => desktop,
  });
  const saving = createSaving({ ...core, ...core.signIns, storageSessions: core.views.sessions, timers, log });
  const updateInstall = createUpdateInstall({
    gate,
    features: () => livesOf(features),
    saving,
    secondStart,
    restart,
    timers,
    log,
  });
  const features: Features = createFeatures({
    ...deps,
    core,
    gate,
    restart,
    updateInstall,
    wipeLocalData: () => wipeLocalData({ core, features: livesOf(features), log }),
    diagnostics,
  });
  const desktop: DesktopParts = createDesktopParts({ ...deps, core, features });

  return Object.freeze({ core, features, desktop, diagnostics, gate, restart, restartNow, saving });
}
