// @vitest-environment happy-dom
import assert from 'node:assert/strict';
import { afterEach, beforeEach, test, vi } from 'vitest';
import { DEFAULT_SETTINGS } from '../../shared/app/settings';
import type { InvokeChannel } from '../../shared/bridge/ui-messages';
import { installManualBridge } from '../../testing/fixtures/manual-bridge';
import { isDialogOpen, openSettings } from '../logic/dialogs/dialog-store';
import { toast, useToastStore } from '../logic/toasts/toast-queue';
import { initialAppState } from '../state/store/app-state';
import { useAppStore } from '../state/store/app-store';
import { createCoreState } from './core-state';

const ANSWERS: Partial<Record<InvokeChannel, unknown>> = {
  'app:info': { platform: 'linux', locale: 'id' },
  'settings:get': DEFAULT_SETTINGS,
  'services:catalog': [],
  'services:list': [{ id: 'loaded' }],
  'services:states': {},
  'services:active': null,
  'hub:status': { connection: 'revoked' },
  'activity:list': [],
  'updates:status': { state: 'idle' },
  'workspaces:list': [],
  'lock:status': { configured: false, locked: false },
  'downloads:list': [{ id: 'dl', state: 'completed' }],
  'network:list': [],
  'network:statuses': {},
  'privacy:stats': null,
  'sync:status': null,
  'window:isMaximized': true,
};

const state = () => useAppStore.getState();
const toastIds = () => useToastStore.getState().toasts.map(({ id }) => id);

function setup() {
  const core = installManualBridge();
  const boot = createCoreState(core.bridge);
  boot.start();
  const { ready } = boot.load();
  return {
    ...core,
    boot,
    /** Answers everything that waits, but for the requests that are to fail. */
    async answerAll(failing: InvokeChannel[] = []) {
      for (const channel of core.waiting()) {
        const request = core.request(channel);
        void (failing.includes(channel) ? request.fail() : request.answer(ANSWERS[channel]));
      }
      await ready;
    },
  };
}

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
  vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  useAppStore.setState(initialAppState({ userAgent: '', language: 'id' }, 0), true);
  toast.dismiss();
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test('an event wins over an answer that was still on its way', async () => {
  const { push, answerAll } = setup();
  push('services:listChanged', [{ id: 'pushed' }]);
  push('settings:changed', { ...DEFAULT_SETTINGS, theme: 'light' });
  push('window:maximizedChanged', false);
  await answerAll();
  assert.equal(state().services[0]?.id, 'pushed');
  assert.equal(state().settings.theme, 'light');
  assert.equal(state().maximized, true, 'this answer comes from the window itself');
  assert.equal(state().phase, 'ready');
});

test('a command that comes in during the start does not hide those before it', async () => {
  const { push, boot, request, waiting } = setup();
  const entry = (commandId: string, status: string, receivedAt: string) => ({ commandId, status, receivedAt });
  push('activity:entry', entry('2', 'succeeded', '2026-01-02'));
  const log = [entry('2', 'running', '2026-01-02'), entry('1', 'failed', '2026-01-01')];
  for (const channel of waiting()) void request(channel).answer(channel === 'activity:list' ? log : ANSWERS[channel]);
  await vi.waitFor(() => assert.equal(state().phase, 'ready'));
  assert.deepEqual(
    state().activity.map(({ commandId, status }) => [commandId, status]),
    [
      ['2', 'succeeded'],
      ['1', 'failed'],
    ],
  );
  boot.stop();
});

test('what is already so at the start is no news', async () => {
  const { push, answerAll } = setup();
  await answerAll();
  assert.deepEqual(toastIds(), []);
  push('hub:statusChanged', { connection: 'replaced' });
  push('downloads:changed', [
    { id: 'dl', state: 'completed' },
    { id: 'new', state: 'progressing' },
  ]);
  push('downloads:changed', [{ id: 'new', filename: 'a.pdf', state: 'completed' }]);
  assert.deepEqual(toastIds(), ['hub', 'dl-new']);
  push('hub:statusChanged', { connection: 'connected' });
  assert.deepEqual(toastIds(), ['dl-new']);
});

test('a missing part is told and can be asked for again; an optional one is not worth a word', async () => {
  const optional = setup();
  await optional.answerAll(['network:statuses', 'privacy:stats', 'sync:status']);
  assert.deepEqual([toastIds(), state().partialFailure], [[], false]);

  const { answerAll, waiting } = setup();
  await answerAll(['services:list']);
  assert.deepEqual([toastIds(), state().partialFailure], [['boot-partial'], true]);
  useToastStore.getState().toasts[0]!.action!.onClick();
  assert.equal(waiting().length, 17);
});

test('no answer at all holds the start for only a few seconds', async () => {
  setup();
  await vi.advanceTimersByTimeAsync(7_900);
  assert.equal(state().phase, 'booting');
  await vi.advanceTimersByTimeAsync(200);
  assert.equal(state().phase, 'ready');
  assert.equal(state().lock.locked, true);
});

test('an unreadable lock keeps the application closed until the core tells', async () => {
  const { answerAll, request, waiting, push, boot } = setup();
  openSettings();
  await answerAll(['lock:status']);
  assert.deepEqual([state().lock.locked, state().lock.method], [true, null]);
  assert.equal(isDialogOpen('settings'), false);
  assert.ok(document.documentElement.hasAttribute('data-locked'));

  for (const seconds of [1, 2, 4]) {
    await vi.advanceTimersByTimeAsync(seconds * 1_000 - 100);
    assert.deepEqual(waiting(), [], `${seconds} s`);
    await vi.advanceTimersByTimeAsync(100);
    void request('lock:status').fail();
    await vi.advanceTimersByTimeAsync(0);
  }
  push('lock:changed', { configured: true, locked: false, method: 'pin' });
  assert.equal(state().lock.locked, false);
  await vi.advanceTimersByTimeAsync(60_000);
  assert.deepEqual(waiting(), []);
  boot.stop();
});

test('a damaged lock is told once, until it is well again', async () => {
  const { push, answerAll } = setup();
  await answerAll();
  const lock = { configured: false, locked: false, method: null, failedAttempts: 0, retryAt: null };
  const count = (problem?: string) => {
    toast.dismiss();
    push('lock:changed', { ...lock, problem });
    return toastIds().length;
  };
  assert.deepEqual([count('file_corrupt'), count('file_corrupt'), count(), count('file_corrupt')], [1, 0, 0, 1]);
});

test('whoever takes over the computer finds nothing open that shows what the one before did', async () => {
  const { push, answerAll } = setup();
  await answerAll();
  push('activity:entry', { commandId: '1', receivedAt: '2026-01-01T00:00:00Z' });
  openSettings();
  toast.info('report.pdf');
  push('activity:erased', undefined);
  assert.deepEqual([state().activity, isDialogOpen('settings'), toastIds()], [[], false, []]);
});
