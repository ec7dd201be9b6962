/*
 * Drives the shared debugger against a memory host and timers moved by hand, and compares the
 * protocol commands that reach the page with the expected ones. Each consumer sends a command with
 * its own name in it, so the list shows who was applied or cleared, where and in which order. The
 * setup keeps a reading position: each look at the commands uses them up, and a test has to look
 * once to get the starting commands out of the way.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { createManualTimers } from '../../../../testing/fixtures/manual-timers';
import { createMemoryHost } from '../../../../testing/memory-host/memory-host';
import { nullLogger } from '../../../base/logging/logger';
import type { DebuggerConsumer } from '../../views/manager/manager-deps';
import { createSharedDebugger } from './shared-debugger';

/** A consumer "a" sends "a on" and "a off", and the test reads "a on @child" where it was sent to a frame. */
const consumer = (name: string): DebuggerConsumer => ({
  apply: async (send) => void (await send(`${name} on`)),
  clear: async (send) => void (await send(`${name} off`)),
});

/**
 * One page with its own host, clock and list of warnings, so the tests share no state.
 */
function setup() {
  const host = createMemoryHost();
  const timers = createManualTimers();
  const warnings: string[] = [];
  const log = { ...nullLogger, warn: (text: string) => void warnings.push(text) };
  const { page } = host.createView({ partition: 'persist:a' });
  const drive = host.drive.page(page);
  const shared = createSharedDebugger({ timers, log });
  let read = 0;
  return {
    page,
    drive,
    timers,
    warnings,
    shared,
    /** What was sent since the last look. */
    async sent() {
      // Moves no time, but lets queued jobs and their promises run before the commands are read.
      await timers.advanceAsync(0);
      const news = drive.debuggerCommands.slice(read);
      read = drive.debuggerCommands.length;
      return news.map(({ method, childSession }) => (childSession ? `${method} @${childSession}` : method));
    },
    async openChild(sessionId: string, type: string) {
      // Plays the browser's part: the event alone makes the connection set the child up.
      drive.debuggerEvent('Target.attachedToTarget', { sessionId, targetInfo: { type } });
      await timers.advanceAsync(0);
    },
  };
}

test('consumers share one connection, which ends with the last of them', async () => {
  const { page, shared, sent, openChild } = setup();
  const first = shared.use(page, 'a', consumer('a'));
  const second = shared.use(page, 'b', consumer('b'));
  assert.deepEqual(await sent(), ['Target.setAutoAttach', 'a on', 'b on']);
  await openChild('frame', 'iframe');
  await sent();

  await first.release();
  // One consumer is left, so the state of "a" is cleared on the page and then in the frame, and
  // the connection stays.
  assert.deepEqual(await sent(), ['a off', 'a off @frame']);
  assert.equal(await first.refresh(), false);
  assert.equal(await second.refresh(), true);
  assert.deepEqual([await sent(), page.debugger.isAttached], [['b on', 'b on @frame'], true]);
  await second.release();
  // No "b off" appears: the last release detaches instead of clearing.
  assert.deepEqual([await sent(), page.debugger.isAttached], [[], false]);
});

test('a consumer that comes while the last one leaves finds the page connected', async () => {
  const { page, shared, sent } = setup();
  const old = shared.use(page, 'a', consumer('a'));
  await sent();
  // Not awaited on purpose. The release has only queued its job when the next consumer arrives
  // under the same name, so the job finds one slot, clears the old state and does not detach.
  void old.release();
  const next = shared.use(page, 'a', consumer('new a'));
  // The old lease is no longer current, so this sends no second "a off".
  void old.release();
  // No Target.setAutoAttach here, which shows that the connection was not made anew.
  assert.deepEqual(await sent(), ['a off', 'new a on']);
  assert.equal(await next.refresh(), true);
});

test('a new frame waits for the consumers, but no longer than a second', async () => {
  const { page, drive, shared, sent, openChild, timers } = setup();
  shared.use(page, 'a', consumer('a'));
  await sent();
  await openChild('frame', 'iframe');
  await openChild('job', 'worker');
  // Sorted, because the two children are set up independently and their commands may mix. Only the
  // iframe gets an auto-attach of its own.
  assert.deepEqual((await sent()).sort(), [
    'Runtime.runIfWaitingForDebugger @frame',
    'Runtime.runIfWaitingForDebugger @job',
    'Target.setAutoAttach @frame',
    'a on @frame',
    'a on @job',
  ]);
  // "a on" is never answered from here on, so only the time limit can let the worker go on.
  drive.answerDebugger(({ method }) => (method === 'a on' ? new Promise(() => {}) : {}));
  await openChild('slow', 'worker');
  assert.deepEqual(await sent(), ['a on @slow']);
  await timers.advanceAsync(1_000);
  assert.deepEqual(await sent(), ['Runtime.runIfWaitingForDebugger @slow']);
});

test('one that fails keeps nothing from the others', async () => {
  const { page, shared, drive, sent } = setup();
  const heard: string[] = [];
  const broken = shared.use(page, 'broken', {
    apply: () => Promise.reject(new Error('no')),
    onEvent() {
      throw new Error('no');
    },
  });
  shared.use(page, 'b', { ...consumer('b'), onEvent: (method) => void heard.push(method) });
  // The failing consumer comes first and is applied first, yet "b" still gets its turn.
  assert.deepEqual(await sent(), ['Target.setAutoAttach', 'b on']);
  drive.debuggerEvent('Page.opened', {});
  assert.deepEqual([heard, await broken.refresh()], [['Page.opened'], false]);
});

test('a lost connection is made again, three times at most until somebody wants it', async () => {
  const { page, shared, drive, sent, timers, warnings } = setup();
  const lease = shared.use(page, 'a', consumer('a'));
  await sent();
  drive.loseDebugger();
  await timers.advanceAsync(250);
  // The auto-attach is sent again because this is a new connection.
  assert.deepEqual(await sent(), ['Target.setAutoAttach', 'a on']);

  let attempts = 0;
  drive.answerDebugger(({ method }) => {
    if (method !== 'attach') return {};
    attempts++;
    throw new Error('busy');
  });
  drive.loseDebugger();
  await timers.advanceAsync(60_000);
  // The tries come 250, 1,000 and 5,000 ms after each failure, 6,250 ms in all, well within the
  // minute. The two warnings are the failed attach, told once for three equal failures, and the
  // end of the retries. No timer is left.
  assert.deepEqual([attempts, warnings.length, timers.pending()], [3, 2, 0]);
  drive.answerDebugger(() => ({}));
  // A refresh attaches directly and does not depend on the used-up retries.
  assert.equal(await lease.refresh(), true);
});

test('what the developer tools change is set again', async () => {
  const { page, shared, sent, timers } = setup();
  shared.use(page, 'a', consumer('a'));
  await sent();
  page.openDeveloperTools();
  await timers.advanceAsync(5_000);
  // One for each repair, at 1,500 and 5,000 ms. The connection was not lost, so no auto-attach
  // comes with them.
  assert.deepEqual(await sent(), ['a on', 'a on']);
  page.toggleDeveloperTools();
  await timers.advanceAsync(250);
  assert.deepEqual(await sent(), ['a on']);
});

test('a page that is gone takes everything with it', async () => {
  const { page, shared, timers, sent } = setup();
  const lease = shared.use(page, 'a', consumer('a'));
  await sent();
  page.close();
  // Must resolve although the page is gone: the end has emptied the slots, so there is nothing to
  // release.
  await lease.release();
  assert.deepEqual([await lease.refresh(), timers.pending()], [false, 0]);
  assert.equal(await shared.use(page, 'b', consumer('b')).refresh(), false);
});
