// A core for a plain browser. It keeps one scene in memory, answers the requests of the shell, carries changes out and
// tells of them, as the real one does. What it does not know fails, as in a build without that feature.

import { safeParse } from 'valibot';
import type { DiagnosticsStatus } from '../../shared/app/diagnostics-status';
import { DEFAULT_SETTINGS, type Settings, type SettingsPatch } from '../../shared/app/settings';
import { deepMerge } from '../../shared/base/deep-merge';
import { describeSchemaIssues } from '../../shared/base/schema-problems';
import type { Answer, NoticeArguments, Payload } from '../../shared/bridge/message-types';
import { INVOKE_ARG_SCHEMAS, type InvokeArguments } from '../../shared/bridge/request-arguments';
import type { UiBridge } from '../../shared/bridge/ui-bridge';
import type { EventChannel, InvokeChannel } from '../../shared/bridge/ui-messages';
import type { LockStatus } from '../../shared/privacy/lock-status';
import type { AddServiceInput, ServiceInstance, ServicePatch } from '../../shared/services/service';
import { applyServicePatch } from '../../shared/services/service-options';
import { DEFAULT_WORKSPACE_ICON, type Workspace } from '../../shared/services/workspace';
import { LIVE_VIEW_OFF } from './live-view-samples';
import { CONNECTED_HUB, SIGNED_IN } from './online-records';
import { playTooltip } from './played-tooltips';
import { CATALOG, runtime, type Scene, service } from './scenes';
import { mediaPermissionsOf, sessionInfo, systemMetrics } from './service-reports';
import { createStandInViews } from './stand-in-views';

const ANSWER_MS = 30;
const LOAD_MS = 700;
const PICTURE_MS = 60;

type Bounds = { x: number; y: number; width: number; height: number };
type Handlers = {
  [Channel in InvokeChannel]?: (...args: InvokeArguments<Channel>) => Answer<Channel> | Promise<Answer<Channel>>;
};

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

export function createStandInCore(scene: Scene) {
  const views = createStandInViews();
  const listeners = new Map<string, Set<(payload: never) => void>>();
  let settings = deepMerge(DEFAULT_SETTINGS, scene.settings) as Settings;
  let { services, states, workspaces, activeId } = scene;
  let lock: LockStatus = {
    configured: false,
    locked: false,
    method: null,
    failedAttempts: 0,
    retryAt: null,
    ...scene.lock,
  };
  let mediaPermissions = mediaPermissionsOf(services);
  let reports: DiagnosticsStatus = { available: true, enabled: true, queued: 2, lastUploadAt: null };
  let search = 0;
  let match = 0;
  let bounds: Bounds | null = null;
  let isCovered = false;
  let isHeld = false; // during an animated switch the new page waits unseen

  function push<Channel extends EventChannel>(event: Channel, payload: Payload<Channel>) {
    for (const listener of [...(listeners.get(event) ?? [])]) listener(structuredClone(payload) as never);
  }

  const find = (id: string | null) => services.find((known) => known.id === id);
  const colorOf = (known: ServiceInstance | undefined) =>
    CATALOG.find(({ id }) => id === known?.type)?.color ?? '#64748b';

  function hasPage({ id, enabled }: ServiceInstance) {
    const state = states[id];
    const isTaken = Boolean(state?.transfer || state?.aiBusy || lock.lockedServices?.includes(id));
    return enabled && state?.status === 'ready' && !isTaken;
  }

  function layOut() {
    const active = find(activeId);
    const isVisible = active && hasPage(active) && !isCovered && !isHeld && !lock.locked;
    views.show(isVisible ? active : null, colorOf(active), bounds);
  }

  const picture = () => {
    const active = find(activeId);
    return { snapshot: active && bounds && hasPage(active) ? views.picture(active, colorOf(active), bounds) : null };
  };

  function changeServices(next: readonly ServiceInstance[]) {
    services = next;
    push('services:listChanged', services);
    layOut();
  }

  function changeState(id: string, changes: Partial<(typeof states)[string]>) {
    states = { ...states, [id]: { ...(states[id] ?? runtime(id, { status: 'idle' })), ...changes } };
    push('services:statesChanged', states);
    layOut();
  }

  async function loadPage(id: string) {
    changeState(id, { status: 'loading', error: null, sleepReason: null });
    await wait(LOAD_MS);
    changeState(id, { status: 'ready' });
  }

  /** A service that the user put to sleep goes on sleeping, unless the settings say otherwise. */
  function loadsWhenOpened(id: string) {
    const { status = 'idle', sleepReason } = states[id] ?? {};
    const wakesUp = settings.services.clickWakes || sleepReason === 'idle' || sleepReason === 'memory';
    return status === 'idle' || (status === 'hibernated' && wakesUp);
  }

  function activate(id: string | null, { transition = false }: { transition?: boolean } = {}) {
    activeId = id;
    isHeld = transition;
    push('services:activeChanged', id);
    if (id !== null && loadsWhenOpened(id)) void loadPage(id);
    layOut();
  }

  function changeSettings(patch: SettingsPatch) {
    settings = deepMerge(settings, patch) as Settings;
    push('settings:changed', settings);
    return settings;
  }

  function changeWorkspaces(next: readonly Workspace[]) {
    workspaces = next;
    push('workspaces:changed', workspaces);
  }

  const changeLock = (changes: Partial<LockStatus>) => {
    lock = { ...lock, ...changes };
    push('lock:changed', lock);
    layOut();
  };

  const handlers: Handlers = {
    'app:info': () => ({
      name: 'Halvana',
      version: '0.1.0',
      platform: 'linux',
      arch: 'x64',
      hostVersion: '0.1.0',
      chrome: '150',
      isPackaged: false,
      locale: navigator.language,
      portalHost: 'app.halvana.example',
      accountHost: 'api.halvana.example',
      hubHost: 'hub.halvana.example',
      site: 'https://halvana.example',
      spellLanguages: ['id', 'en-US', 'en-GB', 'de', 'fr', 'es'],
    }),
    'settings:get': () => settings,
    'settings:update': changeSettings,
    'services:catalog': () => CATALOG,
    'services:list': () => services,
    'services:states': () => states,
    'services:active': () => activeId,
    'services:activate': activate,
    'services:add'({ type, ...wanted }: AddServiceInput) {
      const { activeId: workspaceId } = settings.workspaces;
      const added = service(type, services.length + 1_000, { ...wanted, workspaceId });
      changeServices([...services, added]);
      return added;
    },
    'services:update'(id: string, patch: ServicePatch) {
      changeServices(
        services.map((known) =>
          known.id === id ? applyServicePatch(known, patch as Parameters<typeof applyServicePatch>[1]) : known,
        ),
      );
      return find(id)!;
    },
    'services:remove': (id: string) => changeServices(services.filter((known) => known.id !== id)),
    'services:reorder': (ids: string[]) => changeServices(ids.flatMap((id) => find(id) ?? [])),
    'services:reload': loadPage,
    'services:wake': loadPage,
    'services:hibernate': (id: string) => changeState(id, { status: 'hibernated', sleepReason: 'manual' }),
    'services:clearData': loadPage,
    'services:openDevTools': () => {},
    'services:sessionInfo': (id: string) => sessionInfo(find(id)!),
    'services:goBack': (id: string) => changeState(id, { canGoBack: false, canGoForward: true }),
    'services:goForward': (id: string) => changeState(id, { canGoBack: true, canGoForward: false }),
    'services:goHome': (id: string) => changeState(id, { offHost: null }),
    'find:start'(text: string, { findNext = false, forward = true }: { findNext?: boolean; forward?: boolean }) {
      const matches = Math.max(0, 9 - text.length);
      match = findNext ? 0 : (match + (forward ? 1 : matches - 1)) % Math.max(1, matches);
      search++;
      const activeMatchOrdinal = matches && match + 1;
      const result = { requestId: search, activeMatchOrdinal, matches, finalUpdate: true };
      setTimeout(() => push('find:result', result), ANSWER_MS);
      return search;
    },
    'find:stop': () => {},
    async 'view:setOverlay'(isOpen: boolean) {
      const answer = isOpen ? picture() : { snapshot: null };
      await wait(isOpen ? PICTURE_MS : 0);
      isCovered = isOpen;
      layOut();
      return answer;
    },
    'view:switchSnapshot': picture,
    'view:switchTargetSnapshot': picture,
    'view:switchDone'() {
      isHeld = false;
      layOut();
    },
    'workspaces:list': () => workspaces,
    'workspaces:activate'(id: string | null) {
      changeSettings({ workspaces: { activeId: id } });
      push('workspaces:activeChanged', id);
    },
    'workspaces:add'(input) {
      const id = `ws-${(workspaces.length + 256).toString(16).padStart(6, '0')}`;
      const added: Workspace = {
        icon: DEFAULT_WORKSPACE_ICON,
        color: '#64748b',
        ...input,
        id,
        muted: false,
        createdAt: new Date().toISOString(),
      };
      changeWorkspaces([...workspaces, added]);
      return added;
    },
    'workspaces:update'(id: string, patch: Partial<Workspace>) {
      changeWorkspaces(workspaces.map((known) => (known.id === id ? { ...known, ...patch } : known)));
      return workspaces.find((known) => known.id === id)!;
    },
    'workspaces:reorder': (ids: string[]) =>
      changeWorkspaces(ids.flatMap((id) => workspaces.find((known) => known.id === id) ?? [])),
    'workspaces:remove': (id: string) => changeWorkspaces(workspaces.filter((known) => known.id !== id)),
    'privacyScreen:status': () => ({
      active: false,
      available: false,
      unavailableReason: 'disabled',
      since: null,
      exitRequiresAuth: false,
      shortcut: { accelerator: 'Ctrl+`', global: false, registered: false, problem: null },
      heldNotifications: 0,
    }),
    'lock:status': () => lock,
    'lock:lockNow': () => changeLock({ locked: true }),
    'lock:unlock'(secret: string) {
      if (secret !== '123456') return { ok: false, reason: 'wrong', retryAt: null };
      changeLock({ locked: false });
      return { ok: true };
    },
    'hub:status': () => CONNECTED_HUB,
    'activity:list': () => [],
    'activity:clear': () => {},
    'diagnostics:status': () => reports,
    'diagnostics:setEnabled': (enabled: boolean) => {
      reports = { ...reports, enabled, queued: enabled ? reports.queued : 0 };
      return reports;
    },
    'diagnostics:openLogs': () => {},
    'diagnostics:exportReport': () => ({ dir: '/home/sari/Dokumen/laporan-halvana' }),
    'system:metrics': () => systemMetrics(services.filter(hasPage)),
    'media:permissions:list': () => mediaPermissions,
    'media:permissions:refused': () => ({ audio: false, video: false }),
    'media:permissions:revoke'(id, device) {
      mediaPermissions = mediaPermissions.map((one) => (one.instanceId === id ? { ...one, [device]: false } : one));
      return { revoked: 1, stillInUse: device === 'audio' };
    },
    'updates:status': () => ({ state: 'idle', version: null, progress: null, error: null }),
    'downloads:list': () => [],
    'network:list': () => [],
    'network:statuses': () => ({}),
    'privacy:stats': () => ({ blockedByService: {}, totalBlocked: 0, listsVersion: null }),
    'transfer:status': () => ({
      available: false,
      reason: 'signed_out',
      deviceKey: null,
      incomingCount: 0,
      outgoing: [],
    }),
    'transfer:peers': () => [],
    'transfer:incoming': () => [],
    'transfer:history': () => [],
    'sync:status': () => ({
      state: 'off',
      enabled: false,
      groupFingerprint: null,
      lastSyncedAt: null,
      remoteVersion: null,
      error: null,
    }),
    'liveView:status': () => LIVE_VIEW_OFF,
    'liveView:history': () => [],
    'window:isMaximized': () => false,
    'account:status': () => SIGNED_IN,
    'owner:status': () => ({ state: 'ok', hint: null }),
    'owner:mayAdopt': () => true,
    'team:status': () => ({ available: false }),
  };

  async function answer(channel: InvokeChannel, args: readonly unknown[]): Promise<unknown> {
    await wait(ANSWER_MS);
    const checked = safeParse(INVOKE_ARG_SCHEMAS[channel], args);
    if (!checked.success) throw new Error(`${channel}: ${describeSchemaIssues(checked)}`);
    const chosen = scene.answers[channel];
    if (chosen instanceof Error) throw chosen;
    const handler = typeof chosen === 'function' ? chosen : chosen === undefined ? handlers[channel] : () => chosen;
    if (!handler) throw new Error(`No handler registered for ${channel}`);
    return structuredClone(await (handler as (...args: readonly unknown[]) => unknown)(...checked.output));
  }

  const bridge: UiBridge = {
    invoke: (channel, ...args) => answer(channel, args) as Promise<Answer<typeof channel>>,
    send(channel, ...args) {
      if (channel === 'window:tooltip') playTooltip(args as NoticeArguments<'window:tooltip'>);
      if (channel !== 'view:bounds') return;
      bounds = args[0] as Bounds;
      layOut();
    },
    on(channel, listener) {
      const set = listeners.get(channel) ?? new Set();
      listeners.set(channel, set.add(listener as never));
      return () => set.delete(listener as never);
    },
  };
  return { bridge, push, changeState, changeLock };
}
