// Puts the parts of the application together: the core, the desktop around it, and the features on both. Nothing acts
// yet, so all of it is there before the browser is.

import type { Host } from '../../../host/api';
import { SELECTOR_VERSIONS } from '../../../shared/assistant/selector-versions';
import type { TestOverrides } from '../../base/development/test-overrides';
import type { Logger } from '../../base/logging/log';
import type { SettingsService } from '../../base/settings/settings-service';
import type { Timers } from '../../base/timing/timers';
import type { Push } from '../../base/ui-parts/event-pusher';
import { hvChatEverActive } from '../../chat/sessions/data/chat-traces';
import type { MainWindowController } from '../../desktop/window/main-window';
import type { FeatureHook } from '../../services/views/hooks/feature-hook';
import { createDiagnostics } from '../diagnostics/diagnostics';
import type { FaultSource } from '../diagnostics/faults';
import type { FeatureLife } from '../features/feature';
import type { Features } from '../features/feature-list';
import { createFeatureSet, type FeatureList } from '../features/feature-set';
import type { Notices } from '../guards/notices';
import { createFinishFirst } from '../quit/finish-first';
import type { QuitGate } from '../quit/quit-gate';
import type { Restart } from '../quit/restart';
import { createSaving } from '../quit/saving';
import { createUpdateInstall } from '../quit/update-install';
import { wipeLocalData } from '../quit/wipe-local-data';
import type { SecondInstanceRouter } from '../startup/second-instance-router';
import type { Servers } from '../startup/servers';
import type { CoreTestHook } from './core-test-hook';
import { createCore } from './create-core';
import { createDesktopParts, type DesktopParts } from './desktop-parts';

export type ComposeDeps = {
  gate: QuitGate;
  featureList: FeatureList;
  host: Host;
  servers: Servers;
  environment: Readonly<Record<string, string | undefined>>;
  overrides: TestOverrides;
  userData: string;
  logsFolder: string;
  settings: SettingsService;
  notices: Notices;
  faults: FaultSource;
  secondInstanceRouter: SecondInstanceRouter;
  restart: Restart;
  push: Push;
  /** Only in end-to-end tests. */
  testHook?: CoreTestHook | null;
  /** Null until it is made. */
  mainWindow: () => MainWindowController | null;
  timers: Timers;
  log: Logger;
};
export type ComposedApplication = ReturnType<typeof composeApplication>;

export function composeApplication(deps: ComposeDeps) {
  const {
    host,
    servers,
    environment,
    overrides,
    userData,
    settings,
    notices,
    secondInstanceRouter,
    push,
    mainWindow,
    timers,
    log,
  } = deps;
  const { gate, restart, testHook = null } = deps;
  const restartNow = () => gate.quitThrough({ prepare: restart.schedule });
  const finishFirst = createFinishFirst(gate, timers);

  const diagnostics = createDiagnostics({
    host,
    environment,
    userData,
    logsFolder: deps.logsFolder,
    settings,
    faults: deps.faults,
    timers,
    fetch: (address, options) => host.session('').fetch(address, options),
    isTest: overrides.e2e,
    account: {
      apiOrigin: servers.api,
      accessToken: () => features.account.accessToken(),
    },
    services: () => core.registry.list(),
    ownerState: () => features.owner.state(),
    signIns: () => core.signIns.info.summaryByType(),
    selectors: () => SELECTOR_VERSIONS,
    wasChatUsed: () => hvChatEverActive(userData),
    dialogGate: {
      closed: () => features.privacyScreen.isActive(),
      onChange: (listener) => core.dialogGate.onChange(listener),
    },
    restart: restartNow,
    log: log.child('diagnostics'),
  });
  diagnostics.watchRun(); // a start that breaks is told by the next one

  const core = createCore({
    host,
    userData,
    settings,
    notices,
    overrides,
    mainWindow,
    timers,
    log: log.child('core'),
    features: () => features,
    viewHooks: () => (testHook ? [...viewHooks, ...testHook.viewHooks] : viewHooks),
    desktop: () => desktop,
  });
  gate.addQuestion(core.views.quitQuestion);
  const desktop: DesktopParts = createDesktopParts({
    host,
    core,
    features: () => features,
    mainWindow,
    push,
    timers,
    log,
  });
  const { keeper, snapshots, forensics } = core.signIns;
  const saving = createSaving({
    stores: core.stores,
    storageSessions: core.views.sessions,
    keeper,
    snapshots,
    forensics,
    timers,
    log,
  });
  const updateInstall = createUpdateInstall({
    gate,
    features: () => lives,
    saving,
    secondInstanceRouter,
    restart,
    timers,
    log,
  });

  const featureSet = createFeatureSet(deps.featureList, {
    host,
    servers,
    environment,
    overrides,
    userData,
    core,
    desktop,
    mainWindow,
    showWindow: () => mainWindow()?.show(),
    push,
    gate,
    restart,
    updateInstall,
    finishFirst,
    wipeLocalData: (askedBy) =>
      finishFirst(() => wipeLocalData({ userData, core, features: lives, askedBy, lang: core.lang, log })),
    diagnostics,
    lang: core.lang,
    now: Date.now,
    timers,
    log,
  });
  const features: Features = featureSet.features;
  const lives: Readonly<Record<string, FeatureLife>> = featureSet.lives();
  const viewHooks: readonly FeatureHook[] = featureSet.viewHooks();
  const featureUiParts = featureSet.uiParts();

  return Object.freeze({
    servers,
    core,
    desktop,
    features,
    lives,
    featureUiParts,
    diagnostics,
    gate,
    finishFirst,
    restart,
    restartNow,
    saving,
    testHook,
  });
}
