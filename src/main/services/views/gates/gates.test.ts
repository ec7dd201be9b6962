import { expect, test } from 'vitest';
import { createTestManager, type TestManagerOptions } from '../../../../testing/fixtures/test-manager';
import { testDefinition, testService } from '../../../../testing/fixtures/test-views';
import { createMemoryHost } from '../../../../testing/memory-host/memory-host';

async function setup(options: TestManagerOptions = {}) {
  const tested = createTestManager(createMemoryHost(), { services: [testService('a'), testService('b')], ...options });
  await tested.open('b');
  await tested.open('a');
  return tested;
}

test('the privacy screen takes all pages away, silences them and ends what they do, without reloading them', async () => {
  const { manager, gate, isShown, pageOf, drive, window } = await setup();
  const pages = [pageOf('a'), pageOf('b')];
  pageOf('b').setMuted(true);
  drive('a').input('mouseDown');
  const popup = drive('a').openWindow('https://chat.example/call')!;
  expect(manager.downloadOrigin(popup.page)).toMatchObject({ visible: true, serviceId: 'a' });

  gate((gates) => (gates.privacy = true));
  expect([isShown('a'), window.views.length, popup.isVisible]).toEqual([false, 0, false]);
  expect([pages[0]!.isMuted, pages[1]!.isMuted, popup.page?.isMuted]).toEqual([true, true, true]);
  expect(manager.downloadOrigin(popup.page)).toMatchObject({ visible: false });

  gate((gates) => (gates.privacy = false));
  expect([isShown('a'), window.views.at(-1)?.page, popup.isVisible]).toEqual([true, pages[0], true]);
  expect([pages[0]!.isMuted, pages[1]!.isMuted, popup.page?.isFocused]).toEqual([false, true, true]);
  expect([pageOf('a'), pageOf('b')]).toEqual(pages);
});

test('a popup gives way to what the window itself shows, and gets the keyboard back with its place', async () => {
  const { manager, drive, window } = await setup();
  drive('a').input('mouseDown');
  const popup = drive('a').openWindow('https://chat.example/call')!;
  manager.noteCursor(0, true, true);
  await manager.setOverlay(true, 'blur');
  expect([popup.isVisible, window.page?.isFocused]).toEqual([false, true]);
  manager.noteCursor(0, false, false); // it still fades away
  expect(manager.pageOf('a')?.isFocused).toBe(false);
  await manager.setOverlay(false);
  expect([popup.isVisible, popup.page?.isFocused]).toEqual([true, true]);
});

test('a locked service is hidden, and silent only when its notifications are', async () => {
  const { gate, isShown, pageOf, changeSettings } = await setup();
  gate((gates) => gates.locked.add('a'));
  expect([isShown('a'), pageOf('a').isMuted]).toEqual([false, false]);
  changeSettings({ lock: { serviceNotifications: 'muted' } });
  expect([pageOf('a').isMuted, pageOf('b').isMuted]).toEqual([true, false]);
});

test("another account's data closes every service until the owner is back", async () => {
  const { manager, gate, status, runtime, timers, settle } = await setup({
    services: ['a', 'b', 'c'].map((id) => testService(id, id === 'c' ? { type: 'video' } : {})),
    definitions: [testDefinition(), testDefinition({ id: 'video', lifecycle: 'ondemand' })],
  });
  const release = manager.remote.holdLive('b');
  runtime.patch('b', { unread: 3 });
  gate((gates) => (gates.owner = true));
  expect([manager.pageOf('a'), manager.pageOf('b')]).toEqual([null, null]);
  expect(runtime.get('b')).toMatchObject({ status: 'idle', unread: 0, ownerBlocked: true });
  manager.activate('b');
  await expect(manager.automation.ensureReady('b', 0)).rejects.toMatchObject({ code: 'service_disabled' });
  expect(() => manager.remote.holdLive('b')).toThrow(expect.objectContaining({ code: 'service_disabled' }));

  gate((gates) => (gates.owner = false));
  await settle();
  expect(['a', 'b', 'c'].map(status)).toEqual(['idle', 'ready', 'idle']);
  await timers.advanceAsync(5_000);
  expect(['a', 'b', 'c'].map(status)).toEqual(['ready', 'ready', 'idle']);
  release();
});

test('a session on its way elsewhere closes its service once nobody needs it', async () => {
  const { manager, gate, runtime, settle } = await setup();
  await manager.automation.ensureReady('a', 0);
  const release = manager.remote.holdLive('b');
  gate(({ transfer }) => transfer.add('a').add('b'));
  expect([manager.pageOf('a'), manager.pageOf('b')]).not.toContain(null);
  manager.automation.releaseLease('a');
  release();
  await settle();
  expect(['a', 'b'].map((id) => runtime.get(id)?.sleepReason)).toEqual(['transfer', 'transfer']);
  expect(manager.sleep.wakeBlock('a')).toBe('transfer');
  expect(() => manager.remote.holdLive('a')).toThrow(expect.objectContaining({ code: 'transfer_in_progress' }));
});

test('a source that fails hides what it guards; a failing transfer mark takes nothing away', async () => {
  const { manager, isShown, status } = await setup();
  const fail = () => {
    throw new Error('unreadable');
  };
  const open = { ownerBlocked: () => false, privacyActive: () => false, serviceLocked: () => false };
  manager.setGateSources({ ...open, transferOutgoing: fail });
  expect([isShown('a'), status('a')]).toEqual([true, 'ready']);
  manager.setGateSources({ ...open, transferOutgoing: () => false, privacyActive: fail });
  expect(isShown('a')).toBe(false);
});

test('listeners hear of a change once, when all is done', async () => {
  const { manager, gate, isShown } = await setup();
  const seen: boolean[] = [];
  manager.onGatesChange(() => seen.push(isShown('a')));
  manager.onActiveChange(() => manager.refreshGates());
  gate((gates) => (gates.privacy = true));
  expect(seen).toEqual([false]);
});
