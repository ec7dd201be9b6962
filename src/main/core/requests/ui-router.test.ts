import assert from 'node:assert/strict';
import { describe, test } from 'vitest';
import type { PageMessage } from '../../../host/api';
import { CoreError } from '../../../shared/base/core-error';
import { INVOKE_CHANNELS, type InvokeChannel, ipcChannel, SEND_CHANNELS } from '../../../shared/bridge/ui-messages';
import { encodeTransferError } from '../../../shared/online/transfer-contract';
import { createManualTimers } from '../../../testing/fixtures/manual-timers';
import type { Logger } from '../../base/logging/log';
import { nullLogger } from '../../base/logging/logger';
import type { InvokeMap, NoticeHandlers } from '../../base/ui-parts/request-handlers';
import { allowedWhileLocked } from './locked-requests';
import { createUiRouter } from './ui-router';

const UI_URL = 'app://ui/index.html';

type Sender = Partial<Pick<PageMessage, 'frame' | 'isTopFrame' | 'url'>>;

const nobodyAsks = Object.fromEntries(
  INVOKE_CHANNELS.map((channel) => [channel, () => assert.fail(channel)]),
) as unknown as InvokeMap;

/** The router hands on any answer. */
type AnyRequests = Partial<Record<keyof InvokeMap, (...args: never[]) => unknown>>;

function setup({ requests = {}, notices = {} }: { requests?: AnyRequests; notices?: NoticeHandlers } = {}) {
  const wire = new Map<string, (message: PageMessage) => unknown>();
  const listen = (name: string, handler: (message: PageMessage) => unknown) => {
    wire.set(name, handler);
    return () => wire.delete(name);
  };
  const logged: string[] = [];
  const write = (level: string) => (message: string) => void logged.push(`${level} ${message}`);
  const log: Logger = { ...nullLogger, info: write('info'), warn: write('warn'), error: write('error') };
  const lock = { isLocked: false };
  const timers = createManualTimers();
  const router = createUiRouter({
    requests: { ...nobodyAsks, ...requests } as InvokeMap,
    notices,
    isLocked: () => lock.isLocked,
    isTrustedUiUrl: (address) => address === UI_URL,
    lang: () => 'en',
    log,
    timers,
  });
  router.registerUiIpc({ handleRequest: listen, onMessage: listen });

  const message = (args: readonly unknown[], sender: Sender) =>
    ({ arguments: args, frame: {}, isTopFrame: true, url: UI_URL, ...sender }) as PageMessage;
  return {
    wire,
    router,
    logged,
    lock,
    timers,
    ask: async (channel: InvokeChannel, args: readonly unknown[] = [], sender: Sender = {}) =>
      wire.get(ipcChannel(channel))!(message(args, sender)),
    tell: (channel: (typeof SEND_CHANNELS)[number], args: readonly unknown[] = [], sender: Sender = {}) =>
      wire.get(ipcChannel(channel))!(message(args, sender)),
  };
}

const refusedAs = (code: string) => (error: unknown) => error instanceof CoreError && error.code === code;

test('no request reaches its handler before its arguments are checked', async () => {
  const reached: string[] = [];
  const requests = Object.fromEntries(
    INVOKE_CHANNELS.map((channel) => [channel, () => reached.push(channel)]),
  ) as unknown as InvokeMap;
  const { ask } = setup({ requests });
  const tooMany = Array.from({ length: 9 }, () => ({ unexpected: true }));
  for (const channel of INVOKE_CHANNELS) await assert.rejects(ask(channel, tooMany), refusedAs('invalid_argument'));
  assert.deepEqual(reached, []);
});

test('handlers get the checked values, and what they answer stays as it is', async () => {
  const requests: AnyRequests = {
    'workspaces:add': (input) => input,
    'services:active': () => null,
    'find:stop': () => undefined,
  };
  const { ask } = setup({ requests });
  assert.deepEqual(await ask('workspaces:add', [{ name: '  Work ' }]), { name: 'Work' });
  assert.equal(await ask('services:active'), null);
  assert.equal(await ask('find:stop', ['keepSelection']), undefined);
  await assert.rejects(ask('workspaces:add', [{ name: '' }]), /^CoreError: Invalid data: 0\.name: /);
});

const strangers: Array<[string, Sender]> = [
  ['a frame inside the page', { isTopFrame: false }],
  ['a frame that is gone', { frame: null }],
  ['the page after it went elsewhere', { url: 'https://elsewhere.example/' }],
];
for (const [name, sender] of strangers) {
  test(`${name} is not answered`, async () => {
    const told: unknown[] = [];
    const { ask, tell } = setup({
      requests: { 'settings:get': () => 'secret' },
      notices: { 'view:prefetchSnapshot': () => told.push(1) },
    });
    await assert.rejects(ask('settings:get', [], sender), refusedAs('forbidden'));
    tell('view:prefetchSnapshot', [], sender);
    assert.deepEqual(told, []);
  });
}

describe('while the application is locked', () => {
  test('only what shows and opens the lock, and what stops others, is answered', () => {
    const allowed = INVOKE_CHANNELS.filter((channel) => allowedWhileLocked(channel, []));
    const expected = `
      app:info app:quit
      window:minimize window:toggleMaximize window:close window:isMaximized window:isShown window:isSeen
      settings:get services:catalog services:list services:states services:active view:switchDone find:stop
      hub:status activity:list updates:status workspaces:list downloads:list
      lock:status lock:configure lock:disable lock:unlock lock:lockNow lock:biometricStatus lock:lockService
      lock:unlockWithBiometric
      network:list network:statuses privacy:stats sync:status account:status
      privacyScreen:status privacyScreen:enter privacyScreen:exit privacyScreen:toggle privacyScreen:market
      transfer:status liveView:status liveView:stop sendGuard:status diagnostics:status owner:status
      screenShare:status screenShare:stop calls:status media:permissions:list team:status hvchat:keepDrafts
      hvchat:handedDraftsOver`;
    assert.deepEqual([...allowed].sort(), expected.trim().split(/\s+/).sort());
  });

  const byArguments: Array<[InvokeChannel, readonly unknown[], boolean]> = [
    ['view:setOverlay', [false], true],
    ['view:setOverlay', [true, 'blur'], false],
    ['liveView:pauseRemote', ['sid', true], true],
    ['liveView:pauseRemote', ['sid', false], false],
  ];
  for (const [channel, args, isAllowed] of byArguments) {
    test(`${channel} ${JSON.stringify(args)}`, () => assert.equal(allowedWhileLocked(channel, args), isAllowed));
  }

  test('the others are refused, and no picture of a service is taken', async () => {
    const told: string[] = [];
    const { ask, tell, lock } = setup({
      requests: { 'settings:get': () => 'read', 'settings:update': () => 'changed' },
      notices: {
        'view:prefetchSnapshot': () => told.push('picture'),
        'ui:logError': ({ message }) => told.push(message),
      },
    });
    lock.isLocked = true;
    await assert.rejects(ask('settings:update', [{}]), refusedAs('locked'));
    assert.equal(await ask('settings:get'), 'read');
    tell('view:prefetchSnapshot');
    tell('ui:logError', [{ source: 'window', message: 'broken' }]);
    assert.deepEqual(told, ['broken']);
  });
});

test('a page that keeps asking in vain fills no log; every failure of ours is written', async () => {
  const { ask, tell, timers, logged } = setup({
    requests: {
      'hub:reconnect'() {
        throw new Error('no network');
      },
      'transfer:peers'() {
        throw new Error(encodeTransferError({ code: 'offline', message: 'Offline' }));
      },
    },
    notices: {
      'view:prefetchSnapshot'() {
        throw new Error('no view');
      },
    },
  });
  for (let n = 0; n < 50; n++) await assert.rejects(ask('settings:get', [n]));
  timers.advance(60_000);
  await assert.rejects(ask('settings:get', [0]));
  assert.equal(logged.splice(0).length, 2);

  for (let n = 0; n < 2; n++) await assert.rejects(ask('hub:reconnect'), /^Error: no network$/);
  await assert.rejects(ask('transfer:peers'), /TRANSFER_ERROR/);
  tell('view:prefetchSnapshot');
  assert.deepEqual(logged, [
    'error handler hub:reconnect gagal',
    'error handler hub:reconnect gagal',
    'info handler transfer:peers ditolak',
    'error handler view:prefetchSnapshot gagal',
  ]);
});

test('whoever asks for code that a newer version has replaced hears that a restart helps', async () => {
  const replaced = './replaced-a-moment-ago.mjs';
  const { ask } = setup({ requests: { 'transfer:peers': () => import(replaced) } });
  await assert.rejects(ask('transfer:peers'), /Restart Halvana/);
});

test('nothing is answered any more once it has ended', () => {
  const { wire, router } = setup();
  assert.equal(wire.size, INVOKE_CHANNELS.length + SEND_CHANNELS.length);
  router.dispose();
  assert.equal(wire.size, 0);
});
