import assert from 'node:assert/strict';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished, test } from 'vitest';
import type { Window } from '../../../host/api';
import type { SettingsPatch } from '../../../shared/app/settings';
import { createEvent } from '../../../shared/base/event';
import type { LockAttemptResult, LockStatus } from '../../../shared/privacy/lock-status';
import type { MarketQuery } from '../../../shared/privacy/market';
import { createManualTimers } from '../../../testing/fixtures/manual-timers';
import { nullLogger as log } from '../../base/logging/logger';
import { createSettingsService } from '../../base/settings/settings-service';
import { createMarketCache } from './market/market-cache';
import { createMarketFeed } from './market/market-feed';
import { keepDesktopNeutral } from './neutral-desktop';
import { createPrivacyKey } from './privacy-key';
import { createPrivacyScreen } from './privacy-screen';

const TAKEN = 'Ctrl+Alt+T';
const settle = () => new Promise((done) => setImmediate(done));

function setup(chosen: SettingsPatch['privacyScreen'] = {}) {
  const folder = mkdtempSync(join(tmpdir(), 'hv-privacy-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const timers = createManualTimers();
  const now = timers.monotonicMs;
  const settings = createSettingsService({ path: join(folder, 'settings.json'), log, timers });
  const change = (privacyScreen: typeof chosen) => settings.update({ privacyScreen });
  change({ enabled: true, ...chosen });
  const lang = () => (settings.get().language === 'id' ? 'id' : 'en');
  const seen = { hasSecret: true, hold: null as string | null, isAiHeld: false, title: '', keys: 0, shows: 0 };
  const lockChanged = createEvent<LockStatus>(assert.ifError);
  const lock = {
    status: () => ({ configured: seen.hasSecret }) as LockStatus,
    onChange: lockChanged.on,
    unlock: async (secret: string): Promise<LockAttemptResult> =>
      secret === '1234' ? { ok: true } : { ok: false, reason: 'wrong', retryAt: 'later' },
    unlockWithBiometric: async () => ({ ok: false, reason: 'canceled', retryAt: null }) as const,
    privacyHold: () => seen.hold,
    setPrivacyHold: (isOn: boolean) => void Object.assign(seen, { hold: isOn ? 'then' : null }),
    setAiHold: (_: string, isAiHeld: boolean) => void Object.assign(seen, { isAiHeld }),
    serviceNotificationMode: () => null,
  };
  const notices: string[] = [];
  const queries: MarketQuery[] = [];
  const onDesktop = new Map<string, () => void>();

  function open() {
    const feed = createMarketFeed({
      openCache: () => createMarketCache({ path: join(folder, 'cache.json'), timers, log }),
      async fetch(query) {
        queries.push(query);
        return { ok: false, error: 'offline', retryAfterMs: null };
      },
      now,
      timers,
      log,
    });
    const key = createPrivacyKey({
      platform: 'linux',
      keyboard: { bind: (_, bindings) => void Object.assign(seen, { keys: bindings.length }) },
      globalShortcuts: {
        register: async (accelerator, run) => accelerator !== TAKEN && onDesktop.set(accelerator, run).has(accelerator),
        unregister: (accelerator) => void onDesktop.delete(accelerator),
      },
      isForRecorder: () => false,
      notifyUser: (message) => notices.push(message),
      lang,
      log,
    });
    const screen = createPrivacyScreen({ settings, lock, key, feed, lang, now, timers, log });
    screen.start();
    keepDesktopNeutral({
      screen,
      settings,
      lock,
      notifications: { setGates() {}, closeAllForLock() {}, releaseHeld() {}, discardHeld() {} },
      tray: { setPrivacy: () => assert.fail('a broken tray keeps nothing else from turning neutral') },
      badge: { setHidden() {} },
      window: () => ({ setTitle: (title) => void Object.assign(seen, { title }) }) as Window,
      showWindow: () => seen.shows++,
      notify() {},
      lang,
      log,
    });
    return screen;
  }
  const removeSecret = () => lockChanged.emit(Object.assign(seen, { hasSecret: false }) && lock.status());
  return { screen: open(), open, settings, change, seen, timers, notices, queries, onDesktop, removeSecret };
}

test('a press that arrives twice toggles once; turning the feature off ends the screen and frees its key', async () => {
  const { screen, change, seen, timers, onDesktop } = setup({ global: true });
  await settle();
  onDesktop.get('Ctrl+`')!();
  timers.advance(300);
  assert.equal(screen.toggle().active, true);
  change({ enabled: false });
  await settle();
  assert.deepEqual([screen.isActive(), seen.keys, onDesktop.size], [false, 0, 0]);
  assert.throws(screen.enter, { code: 'invalid_argument' });
});

test('a key that another program holds is reported once, and still works in the window', async () => {
  const { screen, change, seen, notices } = setup({ global: true, shortcut: 'ctrl+alt+t' });
  const told: unknown[] = [];
  screen.onChange(({ shortcut }) => void told.splice(0, 1, shortcut));
  for (const global of [false, true]) {
    await settle();
    change({ global });
  }
  await settle();
  assert.deepEqual(told[0], {
    accelerator: TAKEN,
    global: true,
    registered: false,
    problem: 'conflict',
  });
  assert.deepEqual([notices.length, seen.keys > 0], [1, true]);
  change({ shortcut: 'F9' });
  await settle();
  assert.deepEqual(told[0], { accelerator: 'F9', global: true, registered: true, problem: null });
});

test('where the secret is required, neither a toggle nor a restart leads out', async () => {
  const { screen: first, open, seen } = setup({ exitRequiresAuth: true });
  first.enter();
  first.stop();
  const screen = open();
  assert.deepEqual([screen.toggle().active, screen.status().since, seen.shows], [true, 'then', 1]);
  const refusals = [
    [null, 'auth_required', null],
    [{ method: 'pin', secret: '0000' }, 'wrong', 'later'],
    [{ method: 'biometric' }, 'biometric_failed', null],
  ] as const;
  for (const [auth, reason, retryAt] of refusals)
    assert.deepEqual(await screen.exit(auth), { ok: false, reason, retryAt });
  assert.equal(screen.requiresAuthNow(), true);
  assert.equal((await screen.exit({ method: 'pin', secret: '1234' })).ok, true);
  assert.deepEqual([screen.isActive(), seen.hold], [false, null]);
});

test('without a secret nobody is shut in', () => {
  const { screen, seen, removeSecret } = setup({ exitRequiresAuth: true });
  screen.enter();
  removeSecret();
  assert.deepEqual([seen.hold, screen.toggle().active], [null, false]);
});

test('title and assistant follow the screen and the settings', async () => {
  const { screen, settings, change, seen } = setup({ keepAiRunning: false });
  screen.enter();
  assert.deepEqual([seen.title, seen.isAiHeld], ['Crypto Markets', true]);
  settings.update({ language: 'id' });
  change({ keepAiRunning: true });
  assert.deepEqual([seen.title, seen.isAiHeld], ['Pasar Kripto', false]);
  await screen.exit(null);
  assert.equal(seen.title, 'Halvana');
});

test('prices are fetched only while it is on, and a new currency in the settings wins', async () => {
  const { screen, change, queries } = setup({ quote: 'USDT' });
  await screen.market({ klines: 'ETH', quote: 'USDT' });
  assert.equal(queries.length, 0);
  screen.enter();
  change({ quote: 'IDR' });
  await screen.market({ klines: null });
  assert.deepEqual(
    queries.map(({ quote, klines }) => `${quote} ${klines}`),
    ['USDT ETH', 'IDR ETH', 'IDR null'],
  );
});
