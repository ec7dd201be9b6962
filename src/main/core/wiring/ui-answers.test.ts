// The core as the main window's page knows it: asked through the page, with every feature in its place.
import assert from 'node:assert/strict';
import { EventEmitter } from 'node:events';
import { mkdtempSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import * as v from 'valibot';
import { afterEach, test } from 'vitest';
import type { AppInfo } from '../../../shared/app/app-info';
import { createEvent } from '../../../shared/base/event';
import { INVOKE_ARG_SCHEMAS } from '../../../shared/bridge/request-arguments';
import { INVOKE_CHANNELS, type InvokeChannel, ipcChannel } from '../../../shared/bridge/ui-messages';
import type { LockStatus } from '../../../shared/privacy/lock-status';
import type { ServiceInstance } from '../../../shared/services/service';
import { createManualTimers } from '../../../testing/fixtures/manual-timers';
import { createMemoryHost } from '../../../testing/memory-host/memory-host';
import { NO_OVERRIDES } from '../../base/development/test-overrides';
import { nullLogger } from '../../base/logging/logger';
import { createSettingsService } from '../../base/settings/settings-service';
import { createEventPusher } from '../../base/ui-parts/event-pusher';
import { APP_INDEX_URL } from '../../desktop/app-pages/page-sites';
import type { MainWindowController } from '../../desktop/window/main-window';
import { isTrustedUiUrl } from '../../desktop/window/ui-page-guard';
import { lockUiPart } from '../../privacy/lock/ui-part';
import { FEATURES } from '../features/feature-list';
import { createNotices } from '../guards/notices';
import { createQuitGate } from '../quit/quit-gate';
import { createRestart } from '../quit/restart';
import { createSecondInstanceRouter } from '../startup/second-instance-router';
import { resolveServers } from '../startup/servers';
import { composeApplication } from './compose-application';
import { createUiAnswers } from './ui-answers';

const folders: string[] = [];
afterEach(async () => {
  for (const folder of folders.splice(0)) await rm(folder, { recursive: true, maxRetries: 5 });
});

async function setup({ isPackaged = false, restoreTarget = null as string | null } = {}) {
  const userData = mkdtempSync(join(tmpdir(), 'ui-answers-'));
  folders.push(userData);
  const host = createMemoryHost({ userData, isPackaged });
  await host.app.ready();
  const timers = createManualTimers();
  const log = nullLogger;
  const lang = () => 'en' as const;
  const window = host.createWindow({ kind: 'main', page: { partition: '', firstScript: 'main-window' } });
  const page = window.page!;
  const push = createEventPusher(() => page);
  const settings = createSettingsService({ path: join(userData, 'settings.json'), log, timers, asyncWrites: false });
  settings.update({ language: 'en' });

  const lockChanged = createEvent<LockStatus>((error) => assert.fail(String(error)));
  const lockedServices = new Set<string>();
  const wireLock: typeof FEATURES.lock = (deps) => {
    const isServiceLocked = (id: string) => lockedServices.has(id);
    const lock = { ...FEATURES.lock(deps).service, isServiceLocked, onChange: lockChanged.on };
    return { service: lock, ui: lockUiPart(lock) };
  };
  const gate = createQuitGate(host);
  const { core, desktop, features, featureUiParts, finishFirst } = composeApplication({
    gate,
    restart: createRestart({ app: host.app, environment: {}, isSystemEnding: gate.isSystemEnding, log }),
    featureList: { ...FEATURES, lock: wireLock },
    host,
    servers: resolveServers({ app: host.app, environment: {}, ownServer: null, log }),
    environment: {},
    overrides: { ...NO_OVERRIDES, noWarmup: true },
    userData,
    logsFolder: join(userData, 'logs'),
    settings,
    notices: createNotices({ show: (notice) => push('toast', notice), lang, log, timers }),
    faults: new EventEmitter(),
    secondInstanceRouter: createSecondInstanceRouter(log),
    push,
    mainWindow: () => null,
    timers,
    log,
  });
  const mainWindow = {
    window: () => window,
    show: window.show,
    isVisible: () => window.isVisible,
    isSeen: () => false,
    isTrustedUiUrl: (address) => isTrustedUiUrl(address, null),
  } satisfies Partial<MainWindowController> as unknown as MainWindowController;
  const ended: string[] = [];
  createUiAnswers({
    host,
    core,
    features,
    featureUiParts,
    desktop,
    mainWindow,
    info: { isPackaged } as AppInfo,
    push,
    restoreTarget: () => restoreTarget,
    finishFirst,
    quit: () => ended.push('quit'),
    relaunch: () => ended.push('relaunch'),
    timers,
    log,
  }).serve(page);
  await page.load(APP_INDEX_URL);
  core.views.attach(window);
  core.views.setBounds({ x: 0, y: 0, width: 800, height: 600 });

  const drive = host.drive.page(page);
  const ask = <Answer = unknown>(channel: InvokeChannel, ...args: unknown[]) =>
    drive.request(ipcChannel(channel), ...args) as Promise<Answer>;
  return {
    host,
    core,
    gate,
    ask,
    ended,
    timers,
    pushed: (channel: string) =>
      drive.received.filter(({ name }) => name === `hv:${channel}`).map(({ payload }) => payload),
    add: (name: string) => ask<ServiceInstance>('services:add', { type: 'telegram', name }),
    setLocked(...ids: string[]) {
      lockedServices.clear();
      for (const id of ids) lockedServices.add(id);
      lockChanged.emit(features.lock.status());
    },
  };
}

const codeIs = (code: string) => (error: unknown) => (error as { code?: string }).code === code;

test('every question without arguments has an answer', async () => {
  const { ask } = await setup();
  const isWithoutArguments = (channel: InvokeChannel) => v.is(INVOKE_ARG_SCHEMAS[channel], []);
  for (const channel of INVOKE_CHANNELS.filter(isWithoutArguments)) {
    if (channel === 'window:close') continue; // nobody would be left to ask
    if (channel === 'account:loginStart' || channel === 'transfer:peers') continue; // need a server
    if (/^privacyScreen:(enter|toggle)$/.test(channel)) continue; // refused while it is turned off
    await assert.doesNotReject(ask(channel), channel);
  }
});

test('a new service joins the workspace that is shown, and may be read from the web once that was ever wanted', async () => {
  const { ask, core, add } = await setup();
  assert.equal((await add('First')).workspaceId, null);
  const workspace = await ask<{ id: string }>('workspaces:add', { name: 'Work' });
  await ask('workspaces:activate', workspace.id);
  core.settings.update({ webControl: { initialized: true } });
  const { workspaceId, web } = await add('Second');
  assert.deepEqual([workspaceId, web], [workspace.id, { read: true, send: false }]);
});

test('settings may only refer to what exists, and never switch the lock', async () => {
  const { ask, core } = await setup();
  const before = core.settings.get();
  assert.deepEqual(await ask('settings:update', { lock: { enabled: true } }), before);
  await assert.rejects(ask('settings:update', { workspaces: { activeId: 'ws-00000a' } }), /: workspaces\.activeId\.$/);
  await ask('settings:update', { workspaces: { activeId: null } });
});

test('null shows no service; an unknown one is refused', async () => {
  const { ask, add, core, pushed } = await setup();
  const { id } = await add('Chat');
  await ask('services:activate', id);
  assert.equal(await ask('services:active'), id);
  await assert.rejects(ask('services:activate', 'telegram-ffffff'), codeIs('not_found'));
  await ask('services:activate', null);
  assert.deepEqual([core.views.active(), await ask('services:active')], [null, null]);
  assert.deepEqual(pushed('services:activeChanged'), [id, null]);
});

test('before a service is shown, the page hears which one will be', async () => {
  const { ask } = await setup({ restoreTarget: 'telegram-00000a' });
  assert.equal(await ask('services:active'), 'telegram-00000a');
});

test('a locked service tells the page neither where it is nor what it shows', async () => {
  const { ask, add, core, timers, pushed, setLocked } = await setup();
  const [a, b] = [await add('A'), await add('B')];
  for (const { id } of [a, b]) core.runtime.patch(id, { url: `https://${id}/`, title: 'Secret', offHost: 'login' });
  timers.advance(1_000);
  const shown = (states: unknown) =>
    [a, b].map(({ id }) => {
      const { url, title, offHost } = (states as Record<string, Record<string, unknown>>)[id]!;
      return [url, title, offHost].filter((value) => value !== null).length;
    });
  const heard = () => pushed('services:statesChanged').map(shown);

  const before = heard().length;
  setLocked(a.id);
  assert.deepEqual(heard().slice(before), [[0, 3]]);
  setLocked(a.id); // something else of the lock has changed
  core.runtime.patch(a.id, { unread: 3 });
  timers.advance(1_000);
  assert.deepEqual(heard().slice(before), [
    [0, 3],
    [0, 3],
  ]);
  assert.deepEqual(shown(await ask('services:states')), [0, 3]);
  setLocked();
  assert.deepEqual(heard().at(-1), [3, 3]);
});

test('a locked service keeps its page, its data and its rights', async () => {
  const { ask, add, core, host, setLocked } = await setup();
  const { id } = await add('Chat');
  await ask('services:activate', id);
  await new Promise((resolve) => setTimeout(resolve));
  setLocked(id);

  await ask('services:hibernate', id);
  await ask('services:goHome', id);
  await ask('services:openCurrentExternal', id);
  assert.notEqual(core.views.pageOf(id), null);
  assert.deepEqual(host.drive.openedOutside, []);

  const refused: Array<[InvokeChannel, ...unknown[]]> = [
    ['services:update', id, { name: 'Other', openLinks: 'inside' }],
    ['services:remove', id, { clearData: true }],
    ['services:clearData', id],
  ];
  for (const [channel, ...args] of refused) {
    await assert.rejects(ask(channel, ...args), /“Chat” is locked\. Unlock it first/, channel);
  }
  assert.equal((await ask<ServiceInstance>('services:update', id, { name: 'Other', muted: true })).name, 'Other');
});

test('whoever signs out of a service or of the account and quits at once has left', async () => {
  const { ask, add, gate } = await setup();
  const { id } = await add('Chat');
  for (const leave of [
    () => ask('account:logout', { clearLocalData: false }),
    () => ask('services:clearData', id),
    () => ask('services:remove', id, { clearData: true }),
  ]) {
    const done: string[] = [];
    const left = leave().then(() => done.push('left'));
    await Promise.all([left, gate.mayQuit('quit').then(() => done.push('quit'))]);
    assert.deepEqual(done, ['left', 'quit']);
  }
});

test('opens the current page in the browser, but no address with a password in it', async () => {
  const { ask, add, core, host } = await setup();
  const { id } = await add('Chat');
  await ask('services:openCurrentExternal', id); // it sleeps
  await ask('services:activate', id);
  for (const address of ['https://web.telegram.org/k/#1', 'https://me:secret@web.telegram.org/']) {
    await core.views.pageOf(id)!.load(address);
    await ask('services:openCurrentExternal', id);
  }
  await assert.rejects(ask('app:openExternal', 'file:///etc/passwd'), codeIs('external_url'));
  assert.deepEqual(host.drive.openedOutside, ['https://web.telegram.org/k/#1']);
});

test('where a page was not let go, the person can go: here or in the browser', async () => {
  const { ask, add, core, host } = await setup();
  const { id } = await add('Chat');
  await ask('services:activate', id);
  await new Promise((resolve) => setTimeout(resolve, 10)); // its first page
  const holdBack = () => core.runtime.patch(id, { heldBack: 'https://news.example/' });
  for (const decision of ['services:openHeldBackExternal', 'services:dropHeldBack'] as const) {
    holdBack();
    await ask(decision, id);
    assert.equal(core.runtime.get(id)?.heldBack, null);
  }
  assert.deepEqual(host.drive.openedOutside, ['https://news.example/']);
  holdBack();
  await ask('services:openHeldBackHere', id);
  await new Promise((resolve) => setTimeout(resolve));
  assert.deepEqual([core.views.pageOf(id)?.url, core.runtime.get(id)?.heldBack], ['https://news.example/', null]);
});

test('a release has no developer tools, whatever the service', async () => {
  const { ask } = await setup({ isPackaged: true });
  await assert.rejects(ask('services:openDevTools', 'telegram-ffffff'), codeIs('devtools_disabled'));
});

test('the page that asks to quit still gets its answer', async () => {
  const { ask, ended, timers } = await setup();
  assert.equal(await ask('app:quit'), undefined);
  assert.deepEqual(ended, []);
  timers.advance(0);
  assert.deepEqual(ended, ['quit']);
});
