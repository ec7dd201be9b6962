import { expect, test } from 'vitest';
import type { LiveViewNoticeKind } from '../../../../shared/sharing/live-view-vocabulary';
import { createTestManager } from '../../../../testing/fixtures/test-manager';
import { testService } from '../../../../testing/fixtures/test-views';
import { createMemoryHost } from '../../../../testing/memory-host/memory-host';

async function setup() {
  const tested = createTestManager(createMemoryHost(), {
    services: [testService('a'), testService('b'), testService('off', { enabled: false })],
  });
  await tested.open('a');
  const notices: LiveViewNoticeKind[] = [];
  const offers: string[] = [];
  const viewer = {
    notice: (kind: LiveViewNoticeKind) => void notices.push(kind),
    offerUrl: (address: string) => void offers.push(address),
  };
  return { ...tested, notices, offers, viewer };
}

test('a watched service is awake, sees itself as visible and ends every fullscreen', async () => {
  const { manager, settle, drive, status, timers } = await setup();
  drive('a').setFullscreen(true);
  const first = manager.remote.holdLive('b');
  const second = manager.remote.holdLive('b');
  await settle();
  timers.advance(1_000);
  expect([status('b'), manager.debugInfo('a')?.htmlFullscreen]).toEqual(['ready', false]);
  expect(manager.pageVisibility('b')).toEqual({ visible: true, focused: false });
  first();
  first();
  await manager.sleep.hibernate('b');
  expect(status('b')).toBe('ready');
  second();
  expect(manager.pageVisibility('b')).toEqual({ visible: false, focused: false });
  expect(() => manager.remote.holdLive('off')).toThrow(expect.objectContaining({ code: 'service_disabled' }));
  expect(() => manager.remote.holdLive('unknown')).toThrow(expect.objectContaining({ code: 'service_not_found' }));
  expect(manager.remote.viewPhysical('b')).toEqual({ width: 800, height: 660, scale: 1 });
});

test('what a viewer does counts as the viewer’s, and only while the viewer may', async () => {
  const { manager, drive, viewer, offers, gate, changeSettings } = await setup();
  const inject = () => manager.remote.injectRemote('a', () => drive('a').input('mouseDown', { isInjected: true }));
  expect(inject()).toBe(false);
  manager.remote.setRemoteControl('a', viewer);
  expect(inject()).toBe(true);
  expect(manager.remote.lastLocalInputAt('a')).toBeNull();
  expect(drive('a').openWindow('https://chat.example/call')).toBeNull();
  expect(offers).toEqual(['https://chat.example/call']);

  const release = await manager.automation.acquireAutomation('a', {
    type: 'message.send',
    deadline: 0,
    signal: new AbortController().signal,
  });
  expect(inject()).toBe(false);
  release();
  gate(({ locked }) => locked.add('a'));
  expect(inject()).toBe(false);
  gate(({ locked }) => locked.delete('a'));
  manager.setLocked(true);
  expect(inject()).toBe(false);
  changeSettings({ liveView: { allowWhileLocked: true } });
  expect(inject()).toBe(true);
});

test('the guard follows the service from page to page and leaves nothing behind', async () => {
  const { manager, drive, viewer, debuggers, notices, settle, pageOf } = await setup();
  manager.remote.setRemoteControl('a', viewer);
  manager.remote.setRemoteControl('a', viewer);
  await settle();
  const guards = () => drive('a').ranCode.filter(({ code }) => code.includes('kept.alert') || code.includes('alert:'));
  expect([drive('a').styles.size, guards().length, debuggers.size]).toEqual([1, 1, 1]);

  const sent: string[] = [];
  const consumer = debuggers.get('liveview:filechooser')!;
  const send = async (method: string) => {
    sent.push(method);
    return { identifier: '7' };
  };
  await consumer.apply(send, { sessionId: null, type: 'page' });
  await consumer.apply(send, { sessionId: 'w', type: 'worker' });
  consumer.onEvent?.('Page.fileChooserOpened', {}, { sessionId: null, type: 'page' });
  await consumer.clear?.(send, { sessionId: null, type: 'page' });
  expect(sent.filter((method) => method.includes('Script'))).toEqual([
    'Page.addScriptToEvaluateOnNewDocument',
    'Page.removeScriptToEvaluateOnNewDocument',
  ]);
  expect(notices).toEqual(['file_chooser_blocked']);

  await pageOf('a').load('https://chat.example/next');
  await settle();
  expect([drive('a').styles.size, guards().length]).toEqual([1, 2]);

  await manager.sleep.hibernate('a');
  expect(debuggers.size).toBe(0);
  manager.sleep.wake('a');
  await settle();
  expect([drive('a').styles.size, debuggers.size]).toEqual([1, 1]);
  manager.remote.setRemoteControl('a', null);
  await settle();
  expect([drive('a').styles.size, debuggers.size]).toEqual([0, 0]);
});
