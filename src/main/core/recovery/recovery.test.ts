import assert from 'node:assert/strict';
import { test } from 'vitest';
import type { GoneReason } from '../../../host/api';
import { DEFAULT_SETTINGS, type Settings } from '../../../shared/app/settings';
import { createManualTimers } from '../../../testing/fixtures/manual-timers';
import { nullLogger } from '../../base/logging/logger';
import { recordGpuCrash, trimHistory } from './gpu-crashes';
import { createGpuFallback } from './gpu-fallback';
import { createLostBrowserRestart } from './lost-browser';
import { createLostWindowRestart } from './lost-window';

const NOW = Date.UTC(2030, 0, 1);
const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;
const before = (ms: number) => new Date(NOW - ms).toISOString();

test('two episodes of graphics crashes within two days are too many', () => {
  const cases: Array<[name: string, history: string[], isTooMuch: boolean]> = [
    ['the first crash', [], false],
    ['soon after the first', [before(5 * MINUTE_MS)], false],
    ['a new episode while the old one goes on', [before(12 * MINUTE_MS), before(7 * MINUTE_MS)], true],
    ['long ago', [before(50 * HOUR_MS)], false],
    ['from a clock that was wrong', [before(-10 * MINUTE_MS), 'yesterday'], false],
  ];
  for (const [name, history, isTooMuch] of cases) {
    assert.equal(recordGpuCrash(history, NOW).isTooMuch, isTooMuch, name);
  }
});

test('a full history keeps where the episodes began', () => {
  const starts = [0, 100, 200].map((minutes) => minutes * MINUTE_MS);
  const others = [1, 2, 3, 101, 102, 103, 201].map((minutes) => minutes * MINUTE_MS);
  const kept = trimHistory([...starts, ...others].sort((a, b) => a - b));
  assert.deepEqual(
    kept,
    [0, 3, 100, 101, 102, 103, 200, 201].map((minutes) => minutes * MINUTE_MS),
  );
});

function setupFallback({ isPrivacyActive = false } = {}) {
  const facts = { settings: DEFAULT_SETTINGS as Settings, history: [] as readonly string[], now: NOW };
  const boxes: Array<(button: number) => void> = [];
  const hiding = new Set<() => void>();
  let restarts = 0;
  const fallback = createGpuFallback({
    mainWindow: {
      window: () => ({ isVisible: false }) as never,
      gpuCrashHistory: () => facts.history,
      setGpuCrashHistory: (history) => void (facts.history = history),
      flush() {},
    },
    settings: {
      get: () => facts.settings,
      update: ({ hardwareAcceleration = true }) => (facts.settings = { ...facts.settings, hardwareAcceleration }),
      flush() {},
    },
    dialogs: {
      messageBox: () => new Promise((resolve) => boxes.push((button) => resolve({ button, isChecked: false }))),
    },
    isPrivacyActive: () => isPrivacyActive,
    onHidingChange(listener) {
      hiding.add(listener);
      return () => hiding.delete(listener);
    },
    isQuitting: () => false,
    restart: () => restarts++,
    lang: () => 'en',
    log: nullLogger,
    now: () => facts.now,
  });
  return {
    facts,
    boxes,
    crash(afterMs: number) {
      facts.now += afterMs;
      fallback.noteCrash();
    },
    hide() {
      isPrivacyActive = true;
      for (const listener of hiding) listener();
    },
    restarts: () => restarts,
  };
}
const settle = () => new Promise((resolve) => setImmediate(resolve));

test('draws without the graphics processor after the second episode, and offers to start again', async () => {
  const { facts, boxes, crash, restarts } = setupFallback();
  crash(0);
  assert.deepEqual([facts.settings.hardwareAcceleration, facts.history.length], [true, 1]);
  crash(HOUR_MS);
  assert.deepEqual([facts.settings.hardwareAcceleration, facts.history.length], [false, 0]);
  crash(HOUR_MS);
  assert.deepEqual([facts.history.length, boxes.length], [0, 1]); // nothing left to switch off
  boxes[0]!(0);
  await settle();
  assert.equal(restarts(), 1);
});

test('the offer stays away from the privacy screen', async () => {
  const hidden = setupFallback({ isPrivacyActive: true });
  hidden.crash(0);
  hidden.crash(HOUR_MS);
  assert.deepEqual([hidden.facts.settings.hardwareAcceleration, hidden.boxes.length], [false, 0]);

  const shown = setupFallback();
  shown.crash(0);
  shown.crash(HOUR_MS);
  shown.hide();
  shown.boxes[0]!(0);
  await settle();
  assert.equal(shown.restarts(), 0);
});

test('a lost window brings the application back once unsent messages are gone', () => {
  const timers = createManualTimers();
  const facts = { isWorking: true, isDecided: false };
  const done: string[] = [];
  const restart = createLostWindowRestart({
    gate: {
      quitThrough: ({ onWait } = {}) => onWait?.(), // the user wants to wait
      quitNow: (prepare) => {
        facts.isDecided = true;
        prepare?.();
        done.push('quit');
      },
      isQuitting: () => facts.isDecided,
      isWorking: () => facts.isWorking,
    },
    restart: { schedule: () => void done.push('restart') },
    timers,
    log: nullLogger,
  });
  restart();
  restart();
  timers.advance(10_000);
  assert.deepEqual(done, []);
  facts.isWorking = false;
  timers.advance(10_000);
  assert.deepEqual(done, ['restart', 'quit']);
});

test('starts again after a crash of the browser, but never in a circle or against the wish of the user', () => {
  const usual = {
    reason: 'killed' as GoneReason,
    uptimeMs: 3_600_000,
    hasCrashedBefore: true,
    isDecided: false,
    isSystemEnding: false,
  };
  const cases: Array<[name: string, facts: typeof usual, outcome: string[]]> = [
    ['a crash', usual, ['restart']],
    ['a browser that somebody ended, as with `killall`', { ...usual, reason: 'clean-exit' }, ['restart']],
    ['a crash right after the start', { ...usual, uptimeMs: 5_000, hasCrashedBefore: false }, ['restart']],
    ['the same once more', { ...usual, uptimeMs: 5_000 }, ['told']],
    ['a crash while the application quits', { ...usual, isDecided: true }, []],
    ['a crash at the end of the session', { ...usual, isSystemEnding: true }, []],
    ['a browser that lost its screen', { ...usual, reason: 'crashed' }, []],
  ];
  for (const [name, { reason, uptimeMs, hasCrashedBefore, isDecided, isSystemEnding }, outcome] of cases) {
    const done: string[] = [];
    createLostBrowserRestart({
      host: { app: { uptimeMs } },
      gate: { isQuitting: () => isDecided, isSystemEnding: () => isSystemEnding },
      restart: { schedule: () => void done.push('restart') },
      saving: { flushStores: () => void done.push('saved') },
      hasCrashedBefore: () => hasCrashedBefore,
      tellPerson: () => void done.push('told'),
    })(reason);
    assert.deepEqual(done, ['saved', ...outcome], name);
  }
});
