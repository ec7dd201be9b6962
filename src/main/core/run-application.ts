// From the start of the process to a window that can be used.
import { join } from 'node:path';
import type { Host } from '../../host/api';
import { resolveLang } from '../../shared/language';
import type { AppInfo } from '../../shared/ui-records/app-info';
import type { LockStatus } from '../../shared/ui-records/lock-status';
import { handleAppProtocol, registerAppScheme } from '../app-pages/page-server';
import { APP_INDEX_URL } from '../app-pages/page-sites';
import { getDefinition, publicCatalog } from '../catalog/catalog';
import { createLogFile, LOG_FILE_NAME } from '../logging/log-file';
import { createLogger } from '../logging/logger';
import { createServiceRegistry } from '../services/registry';
import { createServiceRuntime } from '../services/runtime';
import { createSettingsService } from '../settings/settings-service';
import { systemTimers } from '../timing/timers';
import { createMainWindow } from '../window/main-window';
import { applyThemeSource, currentThemeColors } from '../window/theme-colors';
import { createWorkspaceService } from '../workspaces/workspace-service';
import { createEventPusher } from './pushes/event-pusher';
import { serviceRequests } from './requests/service-requests';
import { createUiRouter } from './requests/ui-router';
import { windowRequests } from './requests/window-requests';

const NO_LOCK: LockStatus = { configured: false, locked: false, method: null, failedAttempts: 0, retryAt: null };

export type ApplicationOptions = {
  host: Host;
  environment: Readonly<Record<string, string | undefined>>;
};

export async function runApplication({ host }: ApplicationOptions): Promise<void> {
  const { app } = host;
  if (!app.requestInstanceLock()) {
    app.exit(0);
    return;
  }
  const timers = systemTimers;
  const userData = app.folder('userData');
  const minimumLevel = app.isPackaged ? 'info' : 'debug';
  const logPath = join(userData, 'logs', LOG_FILE_NAME);
  const log = createLogger(createLogFile({ path: logPath, minimumLevel, echo: !app.isPackaged }), 'main');
  const inUserData = (name: string) => join(userData, name);

  const settings = createSettingsService({ path: inUserData('settings.json'), log: log.child('settings') });
  const lang = () => resolveLang(settings.get().language, app.locale);
  const registry = createServiceRegistry({
    path: inUserData('services.json'),
    log: log.child('registry'),
    lang,
    getDefinition,
  });
  const runtime = createServiceRuntime({ timers, log: log.child('runtime') });
  runtime.sync(registry.list().map(({ id }) => id));
  let active: string | null = null;
  const activate = (id: string | null) => {
    active = id;
    push('services:activeChanged', id);
  };
  const workspaces = createWorkspaceService({
    path: inUserData('workspaces.json'),
    log: log.child('workspaces'),
    lang,
    settings,
    services: registry,
    activeService: () => active,
    activateService: activate,
  });

  registerAppScheme(app);
  await app.ready();
  const info: AppInfo = {
    name: app.name,
    version: app.version,
    platform: app.platform,
    arch: app.arch,
    hostVersion: app.hostVersion,
    chrome: app.browserVersion,
    isPackaged: app.isPackaged,
    locale: app.locale,
    lockFilePath: inUserData('lock.json'),
    secureStorage: host.secrets.isAvailable(),
    effectsLite: !app.hasHardwareAcceleration,
  };
  app.onAllWindowsClosed(() => {});
  handleAppProtocol(host.session(''), {
    rootFolder: join(app.appFolder, 'dist/ui'),
    log: log.child('app-protocol'),
    hasBlankPage: false,
  });
  applyThemeSource(settings.get().theme, host.theme);

  let isQuitting = false;
  const quit = () => {
    isQuitting = true;
    settings.flush();
    registry.flush();
    workspaces.flush();
    mainWindow.flush();
    app.quit();
  };
  const ignore = () => {};
  const mainWindow = createMainWindow({
    host,
    settings,
    timers,
    log: log.child('window'),
    lang,
    statePath: inUserData('window-state.json'),
    address: APP_INDEX_URL,
    developmentOrigin: null,
    themeColors: () => currentThemeColors(settings.get().theme, host.theme),
    launchedAtLogin: false,
    startState: null,
    splash: null,
    equipPage: (page) => router.serve(page),
    createTaskbarMark: () => ({ setScreenShare: ignore }),
    openExternal: ignore,
    suspendViews: ignore,
    isPrivacyActive: () => false,
    neutralTitle: () => '',
    hasTray: () => false,
    isQuitting: () => isQuitting,
    isShuttingDown: () => isQuitting,
    requestQuit: quit,
    onMaximizedChange: (isMaximized) => push('window:maximizedChanged', isMaximized),
    onShownChange: (isShown) => push('window:shownChanged', isShown),
    onSeenChange: (isSeen) => push('window:seenChanged', isSeen),
    onUserInput: ignore,
    onFirstCloseToTray: ignore,
    onWindowLost: ignore,
    flushSessions: ignore,
    flushNow: ignore,
    onSessionEnd: ignore,
  });
  const push = createEventPusher(() => mainWindow.window()?.page ?? null);
  const router = createUiRouter({
    requests: {
      ...serviceRequests({
        catalog: { publicCatalog },
        registry,
        runtime,
        workspaces,
        activeService: () => active,
        activate,
      }),
      ...windowRequests(mainWindow),
      'app:info': () => info,
      'lock:status': () => NO_LOCK,
      'app:quit': () => void timers.after(0, quit),
      'settings:get': settings.get,
      'settings:update': settings.update,
    },
    notices: {},
    isLocked: () => false,
    isTrustedUiUrl: mainWindow.isTrustedUiUrl,
    lang,
    log: log.child('ipc'),
    timers,
  });
  settings.onChange((next) => push('settings:changed', next));
  registry.onChange((list) => push('services:listChanged', list));
  runtime.onChange((states) => push('services:statesChanged', states));
  workspaces.onChange((list) => push('workspaces:changed', list));
  workspaces.onActiveChange((id) => push('workspaces:activeChanged', id));
  app.onSecondInstance(mainWindow.show);
  mainWindow.create();
  log.info('aplikasi siap', { version: app.version, platform: app.platform });
}
