// From the start of the process to a window that can be used. What does not need the browser happens while it starts.
import { join } from 'node:path';
import type { Host } from '../../host/api';
import { PRODUCTION_API_URL } from '../../shared/identifiers';
import { resolveLang } from '../../shared/language';
import type { AppInfo } from '../../shared/ui-records/app-info';
import { registerAppScheme } from '../app-pages/page-server';
import { parseTestOverrides } from '../development/test-overrides';
import { createDiagnostics } from '../diagnostics/diagnostics';
import { errorClassOf } from '../diagnostics/error-class';
import { type FaultSource, followFaults } from '../diagnostics/faults';
import { createLogFile, LOG_FILE_NAME } from '../logging/log-file';
import { createLogger } from '../logging/logger';
import { createSettingsService } from '../settings/settings-service';
import { t } from '../texts/texts';
import { systemTimers, type Timers } from '../timing/timers';
import { hardenAllPages } from '../views/hardening/page-hardening';
import type { MainWindowController } from '../window/main-window';
import { createEarlyEvents } from '../window/splash/early-events';
import type { Splash } from '../window/splash/splash-window';
import { openStartupSplash, SPLASH_SHOW_WAIT_MS } from '../window/splash/startup-splash';
import { createCore } from './create-core';
import { createDesktopParts, type DesktopParts } from './desktop-parts';
import { checkForRelease, createFeatures, type Features, livesOf } from './features';
import { createNotices } from './guards/notices';
import { createEventPusher } from './pushes/event-pusher';
import { createQuitGate } from './quit/quit-gate';
import { createRestart } from './quit/restart';
import { createSaving } from './quit/saving';
import { createShutdown } from './quit/shutdown';
import { followTerminationSignals, type SignalSource } from './quit/termination-signals';
import { startCore } from './start-core';
import { turnOffOcclusion } from './startup/browser-features';
import { applyFirstSettings, isFreshInstall, listUserData } from './startup/fresh-install';
import { holdQuits } from './startup/hold-quits';
import { wasLaunchedAtLogin } from './startup/login-item';
import { createSecondStart } from './startup/second-start';
import { startFeatures } from './startup/start-features';
import { trustTestAuthority } from './startup/test-authority';

export type ApplicationOptions = {
  host: Host;
  environment: Readonly<Record<string, string | undefined>>;
  /** Tells what the system wants of this process, and of errors that nobody caught. */
  signals: SignalSource & FaultSource;
  /** Also tells whoever started it from a terminal what it does. */
  hasTerminalLog?: boolean;
  timers?: Timers;
};

export async function runApplication(options: ApplicationOptions): Promise<void> {
  const { host, environment, signals, hasTerminalLog = false, timers = systemTimers } = options;
  const { app } = host;
  if (!app.requestInstanceLock()) {
    app.exit(0); // the running application shows its window
    return;
  }
  const userData = app.folder('userData');
  const logsFolder = join(userData, 'logs');
  const minimumLevel = app.isPackaged ? 'info' : 'debug';
  const sink = createLogFile({ path: join(logsFolder, LOG_FILE_NAME), minimumLevel, echo: hasTerminalLog });
  const log = createLogger(sink, 'main');
  followFaults(signals, (err, kind) => log.error(kind, { err })); // one error must not cost all services
  const secondStart = createSecondStart(log);
  app.onSecondInstance(secondStart.handle);
  const heldQuits = holdQuits(app);
  let splash = null as Splash | null; // `start` fills it

  try {
    await start();
  } catch (err) {
    log.error('aplikasi gagal start', { err });
    splash?.dismiss('error');
    const lang = resolveLang('system', app.locale);
    // Without a browser the message itself says what to do.
    const isHelpful = err instanceof Error && err.name === 'BrowserMissingError';
    const body = isHelpful ? err.message : t(lang, 'fatal.body', { logs: logsFolder });
    host.dialogs.errorBox(t(lang, 'fatal.title'), body);
    app.exit(1);
  }

  async function start() {
    // What must be known before the browser starts.
    const namesAtStart = listUserData(userData);
    const isFresh = isFreshInstall(namesAtStart);
    const overrides = parseTestOverrides({ env: environment, isPackaged: app.isPackaged, warn: log.warn });
    let mainWindow: MainWindowController | null = null;
    const push = createEventPusher(() => mainWindow?.window()?.page ?? null);
    const notices = createNotices({
      show: (notice) => push('toast', notice),
      lang: () => core.lang(),
      log,
      timers,
    });
    const settings = createSettingsService({
      path: join(userData, 'settings.json'),
      log: log.child('settings'),
      onPersistentFailure: notices.storeFailed,
      timers,
    });
    if (isFresh) applyFirstSettings(settings, log);
    if (!settings.get().hardwareAcceleration) app.disableHardwareAcceleration();
    if (overrides.plaintextSecrets) {
      log.warn('UJI: rahasia disegel dengan kunci uji');
      host.secrets.useTestKey();
    }
    turnOffOcclusion(app, environment);
    app.enablePageSandbox();
    registerAppScheme(app);
    try {
      app.startCrashReporter({ compress: true });
    } catch (err) {
      log.warn('crashReporter lokal tidak terpasang; minidump tidak dicatat', { err });
    }
    hardenAllPages(app, log.child('pages'));
    app.onAllWindowsClosed(() => {}); // the tray goes on
    const ready = app.ready();
    ready.catch(() => {}); // told where it is awaited

    // What the browser's start leaves time for.
    const diagnostics = createDiagnostics({
      host,
      fetch: (address, options) => host.session('').fetch(address, options),
      userData,
      logsFolder,
      settings,
      faults: signals,
      environment,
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
      restart: () => gate.quitThrough({ prepare: restart.schedule }),
      timers,
      log: log.child('diagnostics'),
    });
    diagnostics.watchRun(); // a start that breaks is told by the next one
    const core = createCore({
      host,
      userData,
      settings,
      notices,
      overrides,
      timers,
      log: log.child('core'),
      features: () => features,
      viewHooks: () => Object.values(livesOf(features)).flatMap((feature) => feature.viewHook ?? []),
      desktop: () => desktop,
      mainWindow: () => mainWindow,
    });
    const { lang } = core;
    const features: Features = createFeatures({ core, diagnostics, lang, log });
    if (app.isPackaged) checkForRelease(features);
    const desktop: DesktopParts = createDesktopParts({
      host,
      core,
      features,
      mainWindow: () => mainWindow,
      push,
      timers,
      log,
    });
    const gate = createQuitGate({ app });
    const restart = createRestart({ app, environment, log: log.child('relaunch') });
    const saving = createSaving({ ...core, ...core.signIns, storageSessions: core.views.sessions, timers, log });
    const launchedAtLogin = wasLaunchedAtLogin(app);

    await ready;
    trustTestAuthority({ session: host.session(''), environment, isTest: overrides.e2e, log });
    const early = createEarlyEvents((err) => log.warn('pendengar event awal gagal', { err }));
    const { onSuspended, onResumed, onScreenLocked, onScreenUnlocked, onShuttingDown } = host.power;
    for (const source of [onSuspended, onResumed, onScreenLocked, onScreenUnlocked, onShuttingDown, app.onActivated]) {
      early.hold(source);
    }
    early.hold(app.onProcessGone);
    splash = openStartupSplash({
      host,
      timers,
      log: log.child('splash'),
      settings: settings.get(),
      launchedAtLogin,
      startState: null,
      statePath: join(userData, 'window-state.json'),
      overrides,
      isPrivacyHeld: features.privacyScreen.isActive,
    });
    await splash?.whenShown(SPLASH_SHOW_WAIT_MS);

    const info: AppInfo = {
      name: app.name,
      version: app.version,
      platform: app.platform,
      arch: app.arch,
      hostVersion: app.hostVersion,
      chrome: app.browserVersion,
      isPackaged: app.isPackaged,
      locale: app.locale,
      lockFilePath: join(userData, 'lock.json'),
      secureStorage: host.secrets.isAvailable(),
      effectsLite: !app.hasHardwareAcceleration,
    };
    const running = startCore({
      host,
      userData,
      namesAtStart,
      isFreshInstall: isFresh,
      environment,
      overrides,
      info,
      core,
      features,
      desktop,
      push,
      gate,
      isShuttingDown: () => shutdown.hasBegun(),
      saving,
      restart,
      launchedAtLogin,
      startState: null,
      splash,
      onWindow(created) {
        mainWindow = created;
      },
      timers,
      log: log.child('core'),
    });
    const lives = livesOf(features);
    startFeatures(lives, {
      log,
      onFailed: (error) => diagnostics.record({ kind: 'main_exception', error_class: errorClassOf(error) }),
    });

    // From here on the application can end.
    const shutdown = createShutdown({
      app,
      gate,
      features: lives,
      core: running,
      async beforeEnd() {
        if (secondStart.isRestartWanted() && !gate.isSystemEnding()) await restart.scheduleForSecondStart();
      },
      onEndedInOrder: running.storageClosed,
      timers,
      log,
    });
    app.onQuitting.first(gate.guard);
    app.onQuitting(shutdown.handle);
    followTerminationSignals(signals, log, () => {
      gate.noteSystemEnding();
      app.quit();
    });
    secondStart.attach({
      show: running.mainWindow.show,
      isQuitting: shutdown.hasBegun,
      isQuitPending: gate.isDecided,
      noteWindowWanted: restart.noteWindowWanted,
    });
    log.info('aplikasi siap', { version: app.version, platform: app.platform });
    early.release();
    heldQuits.release();
  }
}
