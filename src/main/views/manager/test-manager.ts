// The view manager for tests, over the in-memory desktop, with sites that answer as a test wants.

import type { FindResult, Host, Page } from '../../../host/api';
import type { ServiceInstance } from '../../../shared/service';
import { applySettingsPatch, DEFAULT_SETTINGS, type Settings, type SettingsPatch } from '../../../shared/settings';
import { NO_OVERRIDES } from '../../development/test-overrides';
import { nullLogger } from '../../logging/logger';
import type { TakenPart } from '../../sessions/page-session';
import type { NewSessionEvent } from '../../sessions/session-events';
import type { SettingsListener } from '../../settings/settings-service';
import { systemTimers, type Timers } from '../../timing/timers';
import { NO_GATES, type ViewGateSources } from '../gates/gate-sources';
import { createServiceMessages, type ServiceMessagesDeps } from '../messages/service-messages';
import { createTestDeps, createTestTimers, openTestWindow, type TestViewsOptions } from '../test-views';
import type { DebuggerConsumer, ViewManagerDeps } from './manager-deps';
import { createViewManager } from './view-manager';

export type TestManagerOptions = TestViewsOptions & {
  settings?: SettingsPatch;
  overrides?: Partial<ViewManagerDeps['overrides']>;
  hasWindow?: boolean;
};

/** What the storage script finds in a page: its origin and its entries. */
export const storageOf = (url: string, entries: ReadonlyArray<readonly [string, string]> = []) =>
  JSON.stringify({ o: new URL(url).origin, e: entries });

/** Over any desktop and any clock. */
export function openManager(host: Host, options: TestManagerOptions, timers: Timers, now: () => number) {
  const around = createTestDeps(host, options, timers, now);
  // The same map that the registry reads, so a change here is seen there.
  const { services, runtime } = around;
  const sessionEvents: NewSessionEvent[] = [];
  const taken: TakenPart[] = [];
  const findResults: FindResult[] = [];
  const storageCalls: string[] = [];
  const debuggers = new Map<string, DebuggerConsumer>();
  const settingsListeners = new Set<SettingsListener>();
  // Replaces the settings inside createTestDeps for the manager: changeSettings reaches this one,
  // while setSettings, which is passed on from there, does not.
  let settings: Settings = applySettingsPatch(DEFAULT_SETTINGS, options.settings ?? {});
  // Read anew at each question, so a test changes these fields in place. All gates start open.
  const closed = { owner: false, privacy: false, locked: new Set<string>(), transfer: new Set<string>() };
  const gates: ViewGateSources = {
    ...NO_GATES,
    ownerBlocked: () => closed.owner,
    privacyActive: () => closed.privacy,
    serviceLocked: (id) => closed.locked.has(id),
    transferOutgoing: (id) => closed.transfer.has(id),
  };

  const manager = createViewManager({
    ...around.deps,
    settings: {
      get: () => settings,
      onChange(listener) {
        settingsListeners.add(listener);
        return () => settingsListeners.delete(listener);
      },
    },
    registry: {
      ...around.deps.registry,
      list: () => [...services.values()],
      update(id, patch) {
        // Taken before the update, which puts a new record in the map; the manager needs both to
        // see what changed.
        const previous = services.get(id)!;
        const next = around.deps.registry.update(id, patch);
        manager.onInstanceUpdated(next, previous);
        return next;
      },
    },
    overrides: { ...NO_OVERRIDES, ...options.overrides },
    onSessionEvent: (event) => void sessionEvents.push(event),
    onSessionTaken: (_id, _pageId, part) => void taken.push(part),
    onFindResult: (result) => void findResults.push(result),
    storage: {
      clearing: (id) => void storageCalls.push(`clearing ${id}`),
      cleared: (id) => void storageCalls.push(`cleared ${id}`),
      removeFolder: async (id) => void storageCalls.push(`removeFolder ${id}`),
    },
    pageDebugger: {
      use(_page, name, consumer) {
        // Kept by name and not by page: a second consumer of the same name takes the place of the
        // first, and releasing either removes the entry.
        debuggers.set(name, consumer);
        return { release: async () => void debuggers.delete(name) };
      },
    },
  });
  manager.setGateSources(gates);
  const window = openTestWindow(host);
  // With hasWindow false the window still exists, but the manager is neither attached to it nor
  // given bounds.
  if (options.hasWindow !== false) {
    manager.attach(window);
    manager.setBounds({ x: 200, y: 40, width: 800, height: 660 });
  }

  const pageOf = (id: string) => {
    const page = manager.pageOf(id);
    // Fails with the id, so a test that forgot to open a service does not go on with an undefined
    // page.
    if (!page) throw new Error(`${id} has no page`);
    return page;
  };

  return {
    ...around,
    manager,
    window,
    sessionEvents,
    taken,
    findResults,
    storageCalls,
    debuggers,
    pageOf,
    /** The view is on screen. */
    isShown: (id: string) => manager.debugInfo(id)?.isVisible === true,
    status: (id: string) => runtime.get(id)?.status,
    // Goes past the registry's update, which knows only the zoom, so any field can change. The id
    // must exist.
    change(id: string, changes: Partial<ServiceInstance>) {
      const previous = services.get(id)!;
      const next = { ...previous, ...changes };
      services.set(id, next);
      manager.onInstanceUpdated(next, previous);
    },
    remove(id: string) {
      // The record goes first, so the manager finds it gone while it destroys the view.
      services.delete(id);
      manager.destroy(id);
    },
    changeSettings(patch: SettingsPatch) {
      const previous = settings;
      // Set before the listeners run, so one that asks for the settings gets the same ones it is
      // handed.
      settings = applySettingsPatch(previous, patch);
      for (const listener of settingsListeners) listener(settings, previous);
    },
    /** Closes or opens gates as the features behind them would. */
    gate(change: (gates: typeof closed) => void) {
      change(closed);
      // Changing the fields tells nobody; only this makes the manager look at them again.
      manager.refreshGates();
    },
  };
}

/** Takes what the services' pages send, as in the application. `changes` are the features that a test listens with. */
export function startMessages(
  { app }: Pick<Host, 'app'>,
  { manager, runtime }: ReturnType<typeof openManager>,
  changes: Partial<ServiceMessagesDeps> = {},
) {
  // Runs on the system's clock, so advancing a test's manual timers does not move it. The given
  // changes are spread last and win over the defaults.
  createServiceMessages({
    app,
    log: nullLogger,
    timers: systemTimers,
    now: Date.now,
    views: manager,
    runtime,
    notifications: { fromService() {}, closeFromService() {} },
    screenShare: () => null,
    calls: () => null,
    ...changes,
  }).start();
}

/** The desktop in memory, whose `drive` plays the sites and the person in their pages. */
type DrivenHost = Host & { readonly drive: { page(page: Page): unknown } };

export function createTestManager<Driven extends DrivenHost>(host: Driven, options: TestManagerOptions = {}) {
  const timers = createTestTimers();
  const opened = openManager(host, options, timers, timers.now);
  // No time passes, but tasks already due run and pending promises get a turn.
  const settle = () => timers.advanceAsync(0);
  return {
    ...opened,
    host,
    timers,
    settle,
    // The cast gives back the host's own type for a driven page, which DrivenHost knows only as
    // unknown.
    drive: (id: string) => host.drive.page(opened.pageOf(id)) as ReturnType<Driven['drive']['page']>,
    async open(id: string) {
      opened.manager.activate(id);
      await settle();
      // A second round for work that the first one only set going.
      await settle();
    },
  };
}
