import assert from 'node:assert/strict';
import { test } from 'vitest';
import type { ToastMessage } from '../../../shared/bridge/ui-messages';
import { createManualTimers } from '../../../testing/fixtures/manual-timers';
import { createMemoryHost } from '../../../testing/memory-host/memory-host';
import { nullLogger } from '../../base/logging/logger';
import { createShortcutRecording } from '../../desktop/shortcuts/shortcut-recording';
import { createDialogGate } from './dialog-gate';
import { createExternalLinks } from './external-links';
import { createKeyboardCommands } from './keyboard-commands';
import { createNotices } from './notices';
import { createUiErrorLog, maskPhoneLike } from './ui-error-log';

test('hides what may be a phone number, but not where an error happened', () => {
  const masked = '[angka disamarkan]';
  const cases: Array<[text: string, shown: string]> = [
    ['call +62 812-3456-7890 now', `call ${masked} now`],
    ['at f (app://hv/index.js:1234567:89)', 'at f (app://hv/index.js:1234567:89)'],
    ['at app://hv/index.js:1:2345678\nnext', 'at app://hv/index.js:1:2345678\nnext'],
    ['id:12345678 of 123456', `id:${masked} of 123456`],
  ];
  for (const [text, shown] of cases) assert.equal(maskPhoneLike(text), shown);
});

test('logs five errors of the page a minute, and then how many were left out', () => {
  const timers = createManualTimers();
  const logged: unknown[] = [];
  const { report } = createUiErrorLog({ log: { error: (_text, details) => logged.push(details) }, timers });
  for (let count = 0; count < 7; count++) report({ source: 'window', message: 'broken' });
  assert.equal(logged.length, 5);
  timers.advance(60_000);
  report({ source: 'window', message: 'again' });
  assert.deepEqual(logged.at(-1), { source: 'window', message: 'again', droppedBefore: 2 });
});

test('keeps the newest notices until the page can show them, and names a file that cannot be saved once', () => {
  const timers = createManualTimers();
  const shown: ToastMessage[] = [];
  const notices = createNotices({ show: (notice) => shown.push(notice), lang: () => 'en', log: nullLogger, timers });
  for (let count = 0; count < 25; count++) notices.notify({ kind: 'info', message: String(count) });
  notices.storeFailed({ path: '/data/settings.json', reason: 'write' });
  notices.markUiBooted();
  timers.advance(1_499);
  assert.equal(shown.length, 0);
  timers.advance(1);
  assert.match(shown[0]!.message, /settings\.json/);
  assert.deepEqual(
    shown.slice(1).map(({ message }) => Number(message)),
    Array.from({ length: 20 }, (_, count) => count + 5),
  );

  shown.length = 0;
  notices.storeFailed({ path: '/data/settings.json', reason: 'write' });
  assert.equal(shown.length, 0);
  timers.advance(10 * 60_000);
  notices.storeFailed({ path: '/data/settings.json', reason: 'write' });
  assert.equal(shown.length, 1);
});

function setupLinks({ hasBrowser = true } = {}) {
  const facts = { isLocked: false, answer: null as number | null };
  const host = createMemoryHost({ answerMessageBox: () => facts.answer });
  const gate = createDialogGate(
    { isAppLocked: () => facts.isLocked, isPrivacyActive: () => false, isServiceLocked: () => false },
    nullLogger,
  );
  const timers = createManualTimers();
  const toasts: ToastMessage[] = [];
  const shell = hasBrowser ? host.shell : { openExternal: () => Promise.reject(new Error('none')) };
  const open = createExternalLinks({
    ...host,
    shell,
    parentWindow: () => null,
    gate,
    hasNetworkProfile: (id) => id === 'hidden',
    notifyUser: (toast) => toasts.push(toast),
    lang: () => 'en',
    log: nullLogger,
    timers,
  });
  const { drive } = host;
  return { facts, gate, timers, open, drive, toasts, settle: () => new Promise((resolve) => setImmediate(resolve)) };
}

test('opens addresses of the web only, and only a few at a time', () => {
  const { open, drive, timers } = setupLinks();
  open('mailto:me@example.com', null);
  open('file:///etc/passwd', 'chat');
  for (let count = 0; count < 7; count++) open(`https://example.com/${count}`, 'chat');
  assert.equal(drive.openedOutside.length, 5);
  timers.advance(10_000);
  open('https://example.com/later', null);
  assert.equal(drive.openedOutside.length, 6);
});

test('hands over the address when no browser can be opened', async () => {
  const { open, toasts, settle } = setupLinks({ hasBrowser: false });
  open('https://example.com/', 'chat');
  await settle();
  assert.deepEqual(
    toasts.map(({ copyText }) => copyText),
    ['https://example.com/'],
  );
});

test('asks before the browser tells a site what a network profile hides', async () => {
  const { open, drive, settle } = setupLinks();
  open('https://example.com/1', 'hidden');
  open('https://example.com/2', 'hidden'); // while the box is open
  await settle();
  assert.deepEqual([drive.messageBoxes.length, drive.openedOutside], [1, []]);

  const next = setupLinks();
  next.facts.answer = 0; // copy
  next.open('https://example.com/3', 'hidden');
  await next.settle();
  assert.deepEqual([next.drive.clipboard, next.drive.openedOutside], ['https://example.com/3', []]);
  next.facts.answer = 1; // open
  next.open('https://example.com/4', 'hidden');
  await next.settle();
  assert.deepEqual(next.drive.openedOutside, ['https://example.com/4']);
});

test('a lock closes the question, and then nothing opens', async () => {
  const { facts, gate, open, drive, settle } = setupLinks();
  open('https://example.com/', 'hidden');
  facts.isLocked = true;
  gate.changed();
  await settle();
  open('https://example.com/', 'hidden');
  open('https://example.com/', 'chat');
  assert.deepEqual([drive.messageBoxes.length, drive.openedOutside, drive.clipboard], [1, [], '']);
});

test('the page hears of a key before the lock closes, and of none behind the privacy screen', () => {
  const done: string[] = [];
  let isPrivacyActive = false;
  const recording = createShortcutRecording({
    tellRecorder: ({ kind }) => void done.push(`taken ${kind}`),
    isPageInUse: () => !isPrivacyActive,
  });
  const run = createKeyboardCommands({
    recording,
    features: () =>
      ({
        lock: { isLocked: () => false, lockNow: () => void done.push('lock') },
        privacyScreen: { isActive: () => isPrivacyActive, toggle: () => done.push('privacy') },
      }) as never,
    views: {
      active: () => 'chat',
      zoom: (id, action) => done.push(`zoom ${id} ${action}`),
      waitForWindow: () => void done.push('wait'),
    },
    toggleWindow: () => assert.fail(),
    push: (channel) => void done.push(channel),
    notify: () => assert.fail(),
    log: nullLogger,
  });
  run({ kind: 'find' }, 'chat');
  run({ kind: 'lock' }, null);
  run({ kind: 'zoom', action: 'in' }, null);
  isPrivacyActive = true;
  run({ kind: 'palette' }, null);
  run({ kind: 'privacy-screen' }, null);
  assert.deepEqual(done, ['wait', 'shortcut', 'wait', 'shortcut', 'lock', 'zoom chat in', 'privacy']);

  // While another key is recorded, only the lock still works. What is hidden records nothing.
  done.length = 0;
  recording.note(true);
  run({ kind: 'privacy-screen' }, null);
  isPrivacyActive = false;
  run({ kind: 'privacy-screen' }, null);
  run({ kind: 'lock' }, null);
  recording.note(false);
  run({ kind: 'privacy-screen' }, null);
  assert.deepEqual(done, ['privacy', 'taken privacy-screen', 'wait', 'shortcut', 'lock', 'privacy']);
});
