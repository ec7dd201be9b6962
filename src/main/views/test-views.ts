// Service views for tests: everything around them is a small stand-in that the test can look into and change.
import type { Host } from '../../host/api';
import type { ServiceDefinition } from '../../shared/catalog';
import type { ServiceInstance } from '../../shared/service';
import { DEFAULT_SERVICE_APPEARANCE } from '../../shared/service-options';
import { DEFAULT_SETTINGS, type Settings } from '../../shared/settings';
import type { ToastMessage } from '../../shared/ui-messages';
import { nullLogger } from '../logging/logger';
import type { ServiceRegistry } from '../services/registry';
import { createServiceRuntime } from '../services/runtime';
import { createManualTimers } from '../timing/manual-timers';
import type { Timers } from '../timing/timers';
import { createServiceViews } from './create-service-views';
import type { FeatureHook } from './hooks/feature-hook';
import { createHookRunner } from './hooks/hook-runner';
import type { ManagerDuties } from './manager-duties';
import type { ViewsDeps } from './views-deps';

/** A round time of day, so that times in tests are easy to read. */
const START = Date.UTC(2030, 0, 1);

/**
 * A messaging service whose unread count stands in the page title: with this pattern, "(3) Chat"
 * captures 3. Changes replace whole fields, so a new allowedHosts list has to name every host
 * again.
 */
export const testDefinition = (changes: Partial<ServiceDefinition> = {}): ServiceDefinition => ({
  id: 'chat',
  name: 'Chat',
  url: 'https://chat.example/',
  category: 'messaging',
  icon: '<svg/>',
  color: '#000000',
  description: { id: '', en: '' },
  capabilities: [],
  allowCustomUrl: false,
  keywords: [],
  lifecycle: 'chat',
  allowedHosts: ['chat.example'],
  userAgent: 'chrome',
  unread: { kind: 'title', pattern: '\\((\\d+)\\)' },
  loginDetector: null,
  permissions: ['media', 'display-capture', 'fullscreen'],
  ...changes,
});

/**
 * Its type matches the id of the default definition; a test with other definitions has to change
 * the type too, or getDefinition finds nothing.
 */
export const testService = (id: string, changes: Partial<ServiceInstance> = {}): ServiceInstance => ({
  id,
  type: 'chat',
  name: `Service ${id}`,
  url: 'https://chat.example/',
  enabled: true,
  muted: false,
  showBadge: true,
  zoom: 1,
  ai: { read: false, send: false },
  customUnreadRegex: null,
  createdAt: '2030-01-01T00:00:00.000Z',
  workspaceId: null,
  networkProfileId: null,
  adblock: 'default',
  appearance: DEFAULT_SERVICE_APPEARANCE,
  badgeStyle: 'count',
  notificationPreview: 'default',
  snoozeUntil: null,
  iconDataUrl: null,
  ...changes,
});

/**
 * Answers every question with no, null or nothing, so views behave as if no duty were at work.
 * Each call makes new objects, so tests do not share them.
 */
export const idleDuties = (): ManagerDuties => ({
  sleep: {
    documentCommitted() {},
    pageObjects: () => false,
    processGone() {},
    pageDestroyed: () => false,
    isClosingPage: () => false,
  },
  remote: {
    isWatched: () => false,
    isAnyWatched: () => false,
    isControlled: () => false,
    notice() {},
    offerUrl() {},
    viewCreated() {},
    documentReady() {},
  },
  sessions: { takeAddress: () => null, rememberAddress() {}, drop() {} },
  leases: { isLeased: () => false, isHeldAwake: () => false },
  viewClosing() {},
  findResult() {},
  applyGates() {},
});

/**
 * Left empty, this gives one service, a, of type chat. A list replaces that default and is not
 * added to it.
 */
export type TestViewsOptions = {
  services?: readonly ServiceInstance[];
  definitions?: readonly ServiceDefinition[];
  hooks?: readonly FeatureHook[];
  /**
   * Merged at the top level only: whoever gives sleep has to give all five of its functions.
   */
  duties?: Partial<ManagerDuties>;
  deps?: Partial<ViewsDeps>;
};

/**
 * The clock stands at midnight UTC on 1 January 2030 until the test advances it, the same moment
 * as createdAt in testService.
 */
export const createTestTimers = () => createManualTimers(START);

/** The application around the views. */
export function createTestDeps(host: Host, options: TestViewsOptions, timers: Timers, now: () => number) {
  // Kept by id, so of two entries with the same id the later one stays.
  const definitions = new Map((options.definitions ?? [testDefinition()]).map((entry) => [entry.id, entry]));
  const services = new Map((options.services ?? [testService('a')]).map((service) => [service.id, service]));
  const runtime = createServiceRuntime({ timers, log: nullLogger });
  const hooks = createHookRunner({ log: nullLogger, hooks: () => options.hooks ?? [], timers });
  const toasts: ToastMessage[] = [];
  const openedOutside: string[] = [];
  // Read through a closure at each get, so setSettings takes effect without building the views
  // again.
  let settings: Settings = DEFAULT_SETTINGS;

  const deps: ViewsDeps = {
    host,
    log: nullLogger,
    timers,
    now,
    // Always the lowest value, so whatever depends on chance comes out the same in each run.
    random: () => 0,
    settings: { get: () => settings },
    registry: {
      get: (id) => services.get(id),
      // Only the zoom is taken from a patch; other fields are dropped without notice. The result
      // is a new object, so a record read earlier keeps its old zoom.
      update(id, { zoom }) {
        const changed = { ...services.get(id)!, ...(zoom !== undefined && { zoom }) };
        services.set(id, changed);
        return changed;
      },
    } satisfies Pick<ServiceRegistry, 'get' | 'update'>,
    runtime,
    getDefinition: (type) => definitions.get(type),
    lang: () => 'en',
    overrides: { serviceUrls: new Map() },
    hooks,
    viewBackground: () => '#ffffff',
    // Only the word chrome is translated, to Chrome/156; any other wish is passed on as it is.
    resolveUserAgent: (wanted) => (wanted === 'chrome' ? 'Chrome/156' : wanted),
    openExternal: (address) => void openedOutside.push(address),
    notifyUser: (toast) => void toasts.push(toast),
    onUserInput() {},
    keys: { rules: () => [], onPressed() {} },
    buildContextMenu: () => [],
    permissions: {
      // Neither granted nor denied: nothing has been decided yet for sound or picture.
      granted: () => ({ audio: false, video: false }),
      denied: () => ({ audio: false, video: false }),
    },
    // Refuses each time. A test that needs consent gives its own askMedia in the deps, which are
    // spread last.
    askMedia: async () => false,
    mediaUsage: { noteFrame() {} },
    sessionKeeper: { attach() {} },
    downloads: { attach() {} },
    onSessionEvent() {},
    screenShare: () => null,
    ...options.deps,
  };
  return {
    deps,
    services,
    runtime,
    hooks,
    toasts,
    openedOutside,
    setSettings: (next: Settings) => void (settings = next),
  };
}

/**
 * The content is 1,000 by 700, and the rectangles used in tests are chosen to fit it.
 */
export function openTestWindow(host: Host) {
  const window = host.createWindow({
    kind: 'main',
    contentSize: { width: 1_000, height: 700 },
    page: { partition: '', firstScript: 'main-window' },
  });
  window.focus();
  return window;
}

export function createTestViews(host: Host, options: TestViewsOptions = {}) {
  const timers = createTestTimers();
  const { deps, services, ...around } = createTestDeps(host, options, timers, timers.now);
  // The test's duties come after the idle ones and win over them.
  const views = createServiceViews({ ...deps, duties: { ...idleDuties(), ...options.duties } });
  const window = openTestWindow(host);
  views.stage.window = window;
  // Reaches exactly to the window's edges: 200 + 800 is 1,000 and 40 + 660 is 700. A larger
  // rectangle would go past the content.
  views.layout.setUiRectangle({ x: 200, y: 40, width: 800, height: 660 });

  return {
    ...around,
    timers,
    views,
    window,
    /** Changes a record the way the registry would. */
    change(id: string, changes: Partial<ServiceInstance>) {
      const previous = services.get(id)!;
      // A copy, so previous still holds the old values when the two are compared.
      const next = { ...previous, ...changes };
      services.set(id, next);
      return views.instanceChanges.apply(next, previous);
    },
    // Takes away only the record; a view that exists is not told.
    remove: (id: string) => void services.delete(id),
    /** Makes the service the active one and waits until its page has loaded. */
    async open(id = 'a') {
      // Set before the view is made, so the service is already the active one at that point.
      views.stage.activeId = id;
      const view = views.life.getOrCreate(id);
      if (!view) throw new Error(`no view for ${id}`);
      await timers.advanceAsync(0);
      // Two rounds without time passing: the second lets work finish that the first one started.
      // Timers with a real delay stay pending.
      await timers.advanceAsync(0);
      return view;
    },
  };
}
