import { expect, test } from 'vitest';
import type { ServiceHello } from '../../../../shared/services/page-messages';
import { createManualTimers } from '../../../../testing/fixtures/manual-timers';
import { createMemoryHost } from '../../../../testing/memory-host/memory-host';
import { nullLogger } from '../../../base/logging/logger';
import { createServiceRuntime } from '../../registry/runtime';
import { createServiceMessages, type MessageSender, type MessageViews } from './service-messages';

async function setup(changes: Partial<MessageViews> = {}) {
  const host = createMemoryHost();
  const timers = createManualTimers(1_000_000);
  const runtime = createServiceRuntime({ timers, log: nullLogger });
  const told: unknown[][] = [];
  const tell =
    (name: string) =>
    (...facts: unknown[]) =>
      void told.push([name, ...facts]);
  const state = { sender: { id: 'a', kind: 'view' } as MessageSender | null, hasMedia: true, isFocused: true };
  const messages = createServiceMessages({
    app: host.app,
    log: nullLogger,
    timers,
    now: timers.monotonicMs,
    runtime,
    views: {
      serviceForSender: () => state.sender,
      isOnServiceHost: (_id, address) => address.startsWith('https://chat.example/'),
      unreadStrategy: () => ({ kind: 'dom', id: 'chat' }),
      serviceHello: () => ({ media: { shim: state.hasMedia } }) as ServiceHello,
      touch: () => {},
      isFocusedOn: () => state.isFocused,
      isPopupFocused: () => state.isFocused,
      senderOnScreen: () => true,
      webauthnAllowed: () => true,
      pageVisibilityFor: () => ({ visible: true, focused: false }),
      htmlFullscreenAllowed: () => true,
      showPageDialog: () => new Promise(() => {}),
      pageSessions: { takeSessionRestore: (_page, origin) => [['kept', origin]] },
      ...changes,
    },
    notifications: { fromService: tell('notification'), closeFromService: tell('closed') },
    calls: () => ({
      handleServiceMedia: (_id, _page, { k }) => void told.push([k]),
      observeNotification: () => {},
      observeNotificationClose: () => {},
    }),
    sessionEvent: ({ kind }) => void told.push([kind]),
  });
  messages.start();
  const { page } = host.createView({ partition: 'persist:svc-a', firstScript: 'service-page' });
  await page.load('https://chat.example/');
  return { messages, runtime, timers, told, state, page, site: host.drive.page(page) };
}

test('takes unread counts only from the service’s own page, and only real ones', async () => {
  const { runtime, site, state, page } = await setup();
  const unread = () => runtime.get('a')?.unread;
  site.message('svc:unread', 4, 'chats');
  expect(runtime.get('a')).toMatchObject({ unread: 4, unreadUnit: 'chats' });
  for (const wrong of [1_000_001, 2.5, -1, '7', null]) site.message('svc:unread', wrong);
  expect(unread()).toBe(4);
  site.message('svc:unread', 5, 'tabs');
  expect(runtime.get('a')).toMatchObject({ unread: 5, unreadUnit: null });
  state.sender = { id: 'a', kind: 'popup' };
  site.message('svc:unread', 6);
  state.sender = null;
  site.message('svc:unread', 7);
  state.sender = { id: 'a', kind: 'view' };
  await page.load('https://elsewhere.example/');
  site.message('svc:unread', 8);
  expect(unread()).toBe(5);
});

test('leaves a count alone that the core reads from the title', async () => {
  const { runtime, site } = await setup({ unreadStrategy: () => ({ kind: 'title', pattern: '' }) });
  site.message('svc:unread', 4);
  expect(runtime.get('a')?.unread ?? 0).toBe(0);
});

test('tells a sign-out and a sign-in, but nothing about an unknown state', async () => {
  const { site, told } = await setup();
  for (const state of [true, null, true, false, true]) site.message('svc:loggedIn', state);
  expect(told).toEqual([['logged_out'], ['logged_in']]);
});

test('drops unknown fields of a notification and refuses them in media reports', async () => {
  const { site, told } = await setup();
  site.message('svc:notification', { id: 'n1', title: 'Hi', body: '', extra: 1 });
  site.message('svc:notification', { id: '', title: 'Hi', body: '' });
  site.message('svc:media', { k: 'pc', connected: 1, sending: 1, extra: 1 });
  expect(told).toEqual([['notification', 'a', { id: 'n1', title: 'Hi', body: '' }]]);
});

test('lets a burst of media reports through, then the steady rate; none without the permission', async () => {
  const { site, told, timers, state } = await setup();
  const report = () => site.message('svc:media', { k: 'pc', connected: 1, sending: 1 });
  for (let i = 0; i < 21; i++) report();
  expect(told).toHaveLength(20);
  timers.advance(100);
  report();
  report();
  expect(told).toHaveLength(21);
  timers.advance(1_000);
  state.hasMedia = false;
  report();
  expect(told).toHaveLength(21);
});

test('considers twenty fullscreen questions a second', async () => {
  const { site } = await setup();
  const answers = await Promise.all(Array.from({ length: 21 }, () => site.question('svc:fullscreen-allowed')));
  expect(answers.filter(Boolean)).toHaveLength(20);
  expect(answers[20]).toBe(false);
});

test('hands a session back only to the origin that asks for its own', async () => {
  const { site } = await setup();
  expect(await site.question('svc:session-restore', 'https://other.example')).toBeNull();
  expect(await site.question('svc:session-restore', 'https://chat.example')).toEqual([
    ['kept', 'https://chat.example'],
  ]);
});

test('a dialog waits a moment for the window to get the focus', async () => {
  const { site, state, timers } = await setup();
  state.isFocused = false;
  const refused = site.question('svc:dialog-allowed', 'alert');
  await timers.advanceAsync(300);
  expect(await refused).toBe(false);
  const allowed = site.question('svc:dialog-allowed', 'alert');
  await timers.advanceAsync(100);
  state.isFocused = true;
  await timers.advanceAsync(200);
  expect(await allowed).toBe(true);
  expect(await site.question('svc:dialog-allowed', 'dance')).toBe(false);
});

test('frees a page that waits for a dialog when the router ends', async () => {
  const { site, messages } = await setup();
  const answer = site.question('svc:dialog-show', 'confirm', 'Sure?');
  await new Promise((resolve) => setImmediate(resolve));
  messages.stop();
  expect(await answer).toBe(false);
});

test('answers a failing question with no, and a stranger’s hello with an error', async () => {
  const { site, state } = await setup({
    webauthnAllowed() {
      throw new Error('unreadable');
    },
  });
  expect(await site.question('svc:webauthn-allowed')).toBe(false);
  state.sender = null;
  await expect(site.request('svc:hello')).rejects.toThrow('pengirim tidak dikenal');
});
