/*
 * Drives a view manager on an in-memory host and checks what it answers to the pages of services,
 * and which page belongs to which service. Each test builds its own manager with service 'a'
 * already open, then acts as the person through drive() and moves time by hand with timers.
 * Because time moves only on request, limits can be tested to the millisecond, and work put off
 * with a delay of 0 runs only after timers are advanced. Popups are opened after a mouseDown, so
 * that the page has a click to show for them.
 */
import { expect, test } from 'vitest';
import { createTestManager, type TestManagerOptions } from '../../../../testing/fixtures/test-manager';
import { testDefinition, testService } from '../../../../testing/fixtures/test-views';
import { createMemoryHost } from '../../../../testing/memory-host/memory-host';

/**
 * The options are spread last, so a test that gives its own services replaces both 'a' and 'b'
 * instead of adding to them. Such a list still needs an 'a', because that one is opened here.
 */
async function setup(options: TestManagerOptions = {}) {
  const tested = createTestManager(createMemoryHost(), { services: [testService('a'), testService('b')], ...options });
  await tested.open('a');
  return tested;
}

test('pages learn what their service needs; unsafe patterns and unwanted shims stay out', async () => {
  const { manager } = await setup({
    services: [
      testService('a', { type: 'custom', customUnreadRegex: '(a+)+$' }),
      testService('plain', { type: 'plain' }),
    ],
    definitions: [
      testDefinition({ id: 'custom', unread: { kind: 'none' } }),
      testDefinition({ id: 'plain', permissions: [] }),
    ],
    settings: { calls: { devices: { audioInput: { label: 'Headset' } } } },
  });
  expect(manager.serviceHello('a')).toMatchObject({
    serviceType: 'custom',
    unread: { kind: 'none' },
    media: { shim: true, devices: { audioInput: 'Headset', videoInput: null } },
  });
  // The headset is set for the whole application, yet this service sees null: without a media
  // permission the device settings are not passed on.
  expect(manager.serviceHello('plain')?.media).toMatchObject({ shim: false, devices: { audioInput: null } });
  expect(manager.serviceHello('unknown')).toBeNull();
  expect(manager.isOnServiceHost('a', 'http://chat.example/')).toBe(false);
});

test('a passkey and fullscreen need a page that the person has just used', async () => {
  const { manager, drive, pageOf, timers, window } = await setup();
  const page = pageOf('a');
  // The first answer is for the passkey, the second for fullscreen.
  const answers = () => [manager.webauthnAllowed(page), manager.htmlFullscreenAllowed(page, page.url)];
  expect(answers()).toEqual([false, false]);
  drive('a').input('mouseDown');
  // A click that is exactly 5 000 ms old still counts.
  timers.advance(5_000);
  expect(answers()).toEqual([true, true]);
  // While 'b' is watched from elsewhere, fullscreen is refused to 'a' as well; the passkey does
  // not depend on it.
  const release = manager.remote.holdLive('b');
  expect(answers()).toEqual([true, false]);
  release();
  // Focus leaves the service's page, which takes away the passkey but not fullscreen.
  window.page?.focus();
  expect(answers()).toEqual([false, true]);
  // Now the click is 5 001 ms old, so fullscreen is refused too.
  timers.advance(1);
  expect(answers()).toEqual([false, false]);
});

test('a popup belongs to the service that opened it', async () => {
  const { manager, drive, pageOf, remove } = await setup();
  drive('a').input('mouseDown');
  const popup = drive('a').openWindow('https://chat.example/call')!.page!;
  expect(manager.serviceForSender(popup)).toEqual({ id: 'a', kind: 'popup' });
  expect(manager.serviceForSender(pageOf('a'))).toEqual({ id: 'a', kind: 'view' });
  // Removing the service also ends its claim on the popup, so the popup's page has no owner any
  // more.
  remove('a');
  expect(manager.serviceForSender(popup)).toBeNull();
});

test('a popup that only brought a file has its opener’s click, and closes; one that shows a page stays', async () => {
  const { manager, drive, timers, settle } = await setup();
  drive('a').input('mouseDown');
  const shown = drive('a').openWindow('https://chat.example/call')!;
  await settle();
  // Only the first popup had time to settle. This one still has no address or title when the
  // download is asked about, which marks it as empty.
  const empty = drive('a').openWindow('https://chat.example/file')!;
  for (const { page } of [shown, empty])
    expect(manager.downloadOrigin(page)).toMatchObject({ visible: true, lastInputAt: expect.any(Number) });
  // The empty popup is closed by a timer with a delay of 0, not during the question itself.
  timers.advance(0);
  expect([shown.isDestroyed, empty.isDestroyed]).toEqual([false, true]);
});

test('a page that captured the screen in secret is stopped for good; its popup is closed', async () => {
  const { manager, drive, pageOf, runtime, timers } = await setup();
  drive('a').input('mouseDown');
  const popup = drive('a').openWindow('https://chat.example/call')!;
  // A violation in a popup costs only the popup; the service's own page keeps running.
  manager.violation(popup.page);
  timers.advance(0);
  expect([popup.isDestroyed, pageOf('a').isCrashed]).toEqual([true, false]);
  manager.violation(pageOf('a'));
  // A full minute leaves room for a retry that starts by itself. The error must still be there
  // afterwards, and only the reload asked for below brings the page back.
  await timers.advanceAsync(60_000);
  expect(runtime.get('a')?.error?.code).toBe('screen_share_violation');
  manager.reload('a');
  await timers.advanceAsync(0);
  expect(runtime.get('a')?.status).toBe('ready');
});

test('the first process of a service is that of its page', async () => {
  const { manager, drive, pageOf } = await setup();
  drive('a').input('mouseDown');
  const popup = drive('a').openWindow('https://chat.example/call')!;
  // The order is part of the promise: the page's process, then the popup's.
  expect([...manager.servicePids()]).toEqual([['a', [pageOf('a').processId, popup.page?.processId]]]);
});
