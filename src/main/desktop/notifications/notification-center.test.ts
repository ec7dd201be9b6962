import assert from 'node:assert/strict';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { test } from 'vitest';
import type { Image } from '../../../host/api';
import { DEFAULT_SETTINGS, type Settings } from '../../../shared/app/settings';
import type { ServiceInstance } from '../../../shared/services/service';
import { createManualTimers } from '../../../testing/fixtures/manual-timers';
import { testService } from '../../../testing/fixtures/test-views';
import { createMemoryHost } from '../../../testing/memory-host/memory-host';
import { createMemoryImage } from '../../../testing/memory-host/memory-images';
import { nullLogger } from '../../base/logging/logger';
import { createNotificationCenter, type NotificationCenterDeps, type ServiceNotification } from './notification-center';
import type { LockNotice, PrivacyMode } from './notification-rules';

type Options = {
  services?: readonly ServiceInstance[];
  settings?: Partial<Settings>;
  platform?: 'linux' | 'darwin';
  deps?: Partial<NotificationCenterDeps>;
};

function setup({ services = [testService('a')], settings = {}, platform, deps = {} }: Options = {}) {
  const host = createMemoryHost({ platform });
  const timers = createManualTimers();
  const facts = { privacy: null as PrivacyMode, lock: null as LockNotice, inView: '', clicked: [] as string[] };
  const heldCounts: number[] = [];
  const heard: ServiceNotification[] = [];
  const center = createNotificationCenter({
    host,
    log: nullLogger,
    timers,
    now: () => new Date(2026, 5, 1, 12).getTime() + timers.monotonicMs(),
    settings: { get: () => ({ ...DEFAULT_SETTINGS, ...settings }) },
    registry: { get: (id) => services.find((service) => service.id === id), list: () => [...services] },
    lang: () => 'en',
    serviceIcon: async () => null,
    isFocusedOn: (id) => facts.inView === id,
    workspaceMuted: () => false,
    contentHidden: () => false,
    screenSharing: () => false,
    onClick: (...click) => void facts.clicked.push(click.join(' ')),
    onActivity() {},
    ...deps,
  });
  center.setGates({
    privacyMode: () => facts.privacy,
    serviceLockNotice: () => facts.lock,
    onHeldChange: (count) => heldCounts.push(count),
  });
  center.bus.onNotification((notification) => heard.push(notification));
  let last = 0;
  return {
    host,
    center,
    timers,
    facts,
    heard,
    heldCounts,
    async message(id = 'a', more: object = {}) {
      center.fromService(id, { id: `n${++last}`, title: 'Ana', body: `hi ${last}`, ...more });
      await nextTurn();
    },
    /** What is on the screen now. */
    screen: () =>
      host.drive.notifications.filter(({ isShown }) => isShown).map(({ title, body }) => `${title}: ${body}`),
  };
}

test('a click leads to the service and the notification of its page', async () => {
  const { host, message, facts, screen } = setup();
  await message();
  assert.deepEqual(screen(), ['Ana: hi 1']);
  host.drive.notifications[0]!.click();
  assert.deepEqual(facts.clicked, ['a n1']);
});

test('a silent service is still heard inside the application', async () => {
  const { message, heard, screen } = setup({ services: [testService('a', { muted: true })] });
  await message('a', { title: ' Ana\t' });
  assert.deepEqual(screen(), []);
  assert.deepEqual([heard[0]?.title, heard[0]?.serviceId], ['Ana', 'a']);
});

test('a flood of messages shows ten, and is heard sixty times', async () => {
  const { message, heard, screen, facts, timers } = setup();
  facts.inView = 'a';
  await message(); // takes no place on the screen
  facts.inView = '';
  for (let count = 0; count < 65; count++) await message();
  assert.deepEqual([screen().length, heard.length], [10, 60]);
  timers.advance(60_000);
  await message();
  assert.deepEqual([screen().length, heard.length], [11, 61]);
});

const hiding: Array<[string, Partial<NotificationCenterDeps>, PrivacyMode, LockNotice, string[]]> = [
  ['the application is locked', { contentHidden: () => true }, null, null, ['Service a: New message']],
  ['nobody knows whether it is locked', { contentHidden: fail }, null, null, ['Service a: New message']],
  ['the service is locked', {}, null, 'hidden', ['Service a: New message']],
  ['the lock mutes', {}, 'hold', 'muted', []],
  ['the privacy screen is on', {}, 'generic', 'hidden', ['New notification: You have a new notification.']],
  [
    'others see the screen',
    { screenSharing: () => true },
    null,
    null,
    ['New notification: You have a new notification.'],
  ],
  [
    'nobody knows whether others see it',
    { screenSharing: fail },
    null,
    null,
    ['New notification: You have a new notification.'],
  ],
];
for (const [name, deps, privacy, lock, shown] of hiding) {
  test(`hides the text while ${name}`, async () => {
    const { message, facts, screen } = setup({ deps });
    Object.assign(facts, { privacy, lock });
    await message();
    assert.deepEqual(screen(), shown);
  });
}
function fail(): never {
  throw new Error('not readable');
}

test('what waited behind the privacy screen comes out once for each service, under the rules of then', async () => {
  const services = [testService('a'), testService('b', { type: 'mail' }), testService('c')];
  const { center, message, facts, screen, heldCounts } = setup({ services });
  facts.privacy = 'hold';
  await message('b', { title: 'Budi', body: 'first' });
  for (let count = 0; count < 5; count++) await message('a');
  await message('c');
  for (const body of ['one', 'two', 'three']) center.showSystem({ title: 'AI', body, category: 'ai' });
  center.showSystem({ title: 'Download', body: 'old', tag: 'file' });
  center.showSystem({ title: 'Download', body: 'new', tag: 'file' });
  assert.deepEqual([screen(), center.heldCount(), heldCounts.at(-1)], [[], 7, 7]);

  facts.privacy = null;
  services[2] = testService('c', { muted: true });
  center.releaseHeld();
  await nextTurn();
  assert.deepEqual(screen().sort(), [
    'AI control: 3 AI actions while Privacy Screen was on. Click to view activity.',
    'Budi: first',
    'Download: new',
    'Service a: 5 new messages',
  ]);
  assert.equal(heldCounts.at(-1), 0);
});

test('what waits for the person comes at once behind the privacy screen, and again after a lock until it is answered', () => {
  let isLocked = false;
  const { center, facts, screen } = setup({ deps: { contentHidden: () => isLocked } });
  const ask = {
    title: 'Approve?',
    body: 'To Ana: hello',
    privateBody: 'A message waits',
    tag: 'ask-1',
    isAwaited: true,
  };
  facts.privacy = 'hold';
  center.showSystem(ask);
  assert.equal(screen().length, 1);
  assert.doesNotMatch(screen()[0]!, /Approve|Ana/);

  facts.privacy = null;
  isLocked = true;
  center.closeAllForLock();
  assert.deepEqual(screen(), ['Approve?: A message waits']);
  center.closeSystemByTagPrefix('ask-1');
  center.closeAllForLock();
  assert.deepEqual(screen(), []);
});

test('what a page closes stays held, unless it is no news any more', async () => {
  const { center, message, facts, screen, heldCounts } = setup();
  facts.privacy = 'hold';
  await message();
  await message('a', { body: 'Incoming call' });
  center.closeFromService('a', 'n1');
  center.dropHeld('a', 'n2');
  assert.equal(heldCounts.at(-1), 1);
  facts.privacy = null;
  center.releaseHeld();
  await nextTurn();
  assert.deepEqual(screen(), ['Ana: hi 1']);
});

test('what is closed while its icon is drawn never appears', async () => {
  let draw: (icon: Image | null) => void = () => {};
  const serviceIcon = () =>
    new Promise<Image | null>((resolve) => {
      draw = resolve;
    });
  const { center, message, screen, timers } = setup({ deps: { serviceIcon } });
  await message();
  center.closeAllForLock();
  draw(createMemoryImage([]));
  await nextTurn();
  assert.deepEqual(screen(), []);

  await message(); // this icon never comes
  await timers.advanceAsync(1_500);
  assert.deepEqual(screen(), ['Ana: hi 2']);
});

test('notifications are replaced by tag and closed by owner, also from the list of the system', async () => {
  const { host, center, message, screen } = setup({ services: [testService('a'), testService('b', { type: 'mail' })] });
  await message('a', { tag: 'chat' });
  await message('b', { tag: 'chat' });
  await message('a', { tag: 'chat' });
  center.showSystem({ title: 'Chat', body: 'x', tag: 'chat-1' });
  center.showSystem({ title: 'Chat', body: 'y', tag: 'chat-1' });
  assert.deepEqual(screen(), ['Ana: hi 2', 'Ana: hi 3', 'Chat: y']);

  center.closeFromService('b', 'n2');
  center.closeSystemByTagPrefix('chat-');
  assert.deepEqual(screen(), ['Ana: hi 3']);
  const last = host.drive.notifications.find(({ body }) => body === 'hi 3')!;
  last.end('timedOut');
  last.isShown = true; // it has moved to the system's list
  center.closeForInstance('a');
  assert.deepEqual(screen(), []);
});

test('the assistant is heard when all else is silent', () => {
  const notifications = { ...DEFAULT_SETTINGS.notifications, enabled: false };
  const doNotDisturb = { ...DEFAULT_SETTINGS.doNotDisturb, enabled: true };
  const { host, center, screen } = setup({ settings: { notifications, doNotDisturb } });
  center.showSystem({ title: 'Download', body: 'x' });
  center.showSystem({ title: 'AI', body: 'y', category: 'ai' });
  assert.deepEqual(screen(), ['AI: y']);
  assert.equal(host.drive.notifications[0]?.isSilent, true);
});

test('several accounts of one kind are told apart', async () => {
  const services = [testService('a', { name: 'Work' }), testService('b')];
  const others = setup({ services });
  await others.message();
  assert.deepEqual(others.screen(), ['Ana · Work: hi 1']);
  const mac = setup({ services, platform: 'darwin' });
  await mac.message();
  assert.deepEqual([mac.screen(), mac.host.drive.notifications[0]?.subtitle], [['Ana: hi 1'], 'Work']);
});
