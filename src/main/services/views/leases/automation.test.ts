/*
 * Drives automation through the whole view manager on a host in memory, with time moved by hand.
 * The first tests borrow pages through leases, which must come back to zero after success, failure
 * and timeout alike. The later ones take a page from the user's hands, which first needs a pause
 * in their typing and must end with the page shown and focused as before. What the host answers to
 * a load is often changed in the middle of a test, to bring a page into a failed, hanging or
 * foreign state.
 */
import { expect, test } from 'vitest';
import { createTestManager, type TestManagerOptions } from '../../../../testing/fixtures/test-manager';
import { testService } from '../../../../testing/fixtures/test-views';
import { createMemoryHost, type MemoryHostOptions } from '../../../../testing/memory-host/memory-host';

const setup = ({ host, ...options }: TestManagerOptions & { host?: MemoryHostOptions } = {}) =>
  createTestManager(createMemoryHost(host), {
    services: [testService('a'), testService('b'), testService('off', { enabled: false })],
    ...options,
  });
/**
 * By default the deadline is so far off and the signal so silent that nothing but the user's
 * typing can delay the command.
 */
const wish = (deadline = Number.MAX_SAFE_INTEGER, signal = new AbortController().signal) => ({
  type: 'message.send',
  deadline,
  signal,
});

test('automation gets a page that is awake and ready, and gives its lease back', async () => {
  const { manager, timers, isShown } = setup();
  const work = manager.automation.withLease('a', 1_000, (page) => [page.url, manager.debugInfo('a')?.leases]);
  await timers.advanceAsync(0);
  expect(await work).toEqual(['https://chat.example/', 1]);
  // A lease does not bring the page to the front: the service was awake and ready without being
  // shown.
  expect([isShown('a'), manager.debugInfo('a')?.leases]).toEqual([false, 0]);
  // Work that fails must give its lease back as well, and its own error must reach the caller.
  const failing = manager.automation.withLease('a', 1_000, () => Promise.reject(new Error('work')));
  await expect(failing).rejects.toThrow('work');
  expect(manager.debugInfo('a')?.leases).toBe(0);
});

test('a service that cannot be used says why, and keeps no lease', async () => {
  // Read anew at each load, so assigning it decides how the next one ends.
  let answer: { error?: { code: number; description: string }; url?: string } | Promise<never> = {};
  const { manager, timers, open } = setup({ host: { loadDocument: () => answer } });
  await expect(manager.automation.ensureReady('unknown', 0)).rejects.toMatchObject({ code: 'service_not_found' });
  await expect(manager.automation.ensureReady('off', 0)).rejects.toMatchObject({ code: 'service_disabled' });

  answer = { url: 'https://login.other.example/' };
  await open('a');
  // A limit of 0 is enough, because a page on a foreign host is refused before any waiting.
  await expect(manager.automation.ensureReady('a', 0)).rejects.toMatchObject({ code: 'off_host' });
  answer = new Promise<never>(() => {});
  const late = manager.automation.ensureReady('b', 500);
  // Attached before the clock moves, so that the rejection is handled when it comes.
  const refused = expect(late).rejects.toMatchObject({ code: 'timeout' });
  await timers.advanceAsync(500);
  await refused;
  answer = { error: { code: -106, description: 'ERR_INTERNET_DISCONNECTED' } };
  const failing = expect(manager.automation.ensureReady('b', 500)).rejects.toMatchObject({ code: 'load_failed' });
  // The load of "b" still hangs from the case before. The reload makes it fail while the request
  // is already waiting, so the answer is "load_failed" and not "timeout".
  manager.reload('b');
  await timers.advanceAsync(0);
  await failing;
  expect([manager.debugInfo('a')?.leases, manager.debugInfo('b')?.leases]).toEqual([0, 0]);
});

test('a page that failed or crashed is loaded again for automation', async () => {
  let isOffline = true;
  const { manager, timers, open, drive } = setup({
    host: {
      loadDocument: () => (isOffline ? { error: { code: -106, description: 'ERR_INTERNET_DISCONNECTED' } } : {}),
    },
  });
  await open('a');
  isOffline = false;
  const first = manager.automation.ensureReady('a', 1_000);
  await timers.advanceAsync(0);
  expect((await first).isCrashed).toBe(false);
  // Time passes after each of the first three crashes but not after the fourth, so the request
  // below finds a page that has just crashed.
  for (const delayMs of [1_000, 4_000, 10_000, 0]) {
    drive('a').crash();
    await timers.advanceAsync(delayMs);
  }
  const second = manager.automation.ensureReady('a', 1_000);
  await timers.advanceAsync(0);
  expect((await second).isCrashed).toBe(false);
});

test('automation waits for a pause in typing, hides the page and gives it back with the keyboard', async () => {
  const { manager, timers, open, drive, isShown, pageOf, runtime, window } = setup();
  await open('a');
  drive('a').input('keyDown');
  await timers.advanceAsync(1_000);
  const taking = manager.automation.acquireAutomation('a', wish());
  // The key was pressed 1,000 ms before the command. The wanted pause shrinks from 3,000 ms by
  // 0.16 ms for each ms waited. At the poll after 1,500 ms it is 2,760 against 2,500 passed, so
  // the user keeps the page; at 1,750 ms it is 2,720 against 2,750, and the page is taken.
  await timers.advanceAsync(1_600);
  expect(isShown('a')).toBe(true);
  await timers.advanceAsync(400);
  const release = await taking;
  // The page is hidden by now, so the earlier typing no longer counts and the second command gets
  // it without a wait.
  const releaseSecond = await manager.automation.acquireAutomation('a', wish());
  expect([isShown('a'), runtime.get('a')?.aiBusy?.type, window.page?.isFocused]).toEqual([false, 'message.send', true]);
  // Automation has hidden the page, yet it is still reported as visible and focused.
  expect(manager.pageVisibility('a')).toEqual({ visible: true, focused: true });

  release();
  // Must not count again: it would use up the hold of the second command and show the page too
  // early.
  release();
  expect(isShown('a')).toBe(false);
  releaseSecond();
  expect([isShown('a'), runtime.get('a')?.aiBusy, pageOf('a').isFocused]).toEqual([true, null, true]);
});

test('automation leaves time for its work, and ends its wait with its command or the page', async () => {
  const { manager, timers, open, drive, remove } = setup();
  await open('a');
  const type = () => drive('a').input('keyDown');
  type();
  // The last 10 seconds before a deadline belong to the command, so no time is left for waiting
  // and the page is taken although a key was just pressed.
  await manager.automation.acquireAutomation('a', wish(timers.monotonicMs() + 10_000)).then((release) => release());

  const command = new AbortController();
  const aborted = expect(manager.automation.acquireAutomation('a', wish(undefined, command.signal))).rejects.toThrow(
    'too late',
  );
  // Ends the pause between two polls at once, so the clock need not move; the caller gets the
  // reason of the abort itself.
  command.abort(new Error('too late'));
  await aborted;
  const removed = expect(manager.automation.acquireAutomation('a', wish())).rejects.toMatchObject({ code: 'removed' });
  remove('a');
  // A removal, unlike an abort, is noticed at the next poll, 250 ms later at most.
  await timers.advanceAsync(250);
  await removed;
  // Without a living view there is nothing to hold; the answer is still a function that can be
  // called.
  (await manager.automation.acquireAutomation('a', wish()))();
});

test('clicks on notifications wait until automation is done', async () => {
  const { manager, open, drive, pageOf, timers } = setup();
  await open('a');
  const release = await manager.automation.acquireAutomation('a', wish());
  const clicked = () => drive('a').received.filter(({ name }) => name === 'svc:notification-click');
  manager.deliverNotificationClick('a', 'old');
  // By the time of the release "old" has waited for more than a minute, and it is not among the
  // clicks that arrive.
  timers.advance(60_001);
  for (const id of ['1', '2', '3', '4', '5']) manager.deliverNotificationClick('a', id);
  expect(clicked()).toHaveLength(0);
  release();
  expect(clicked().map(({ payload }) => payload)).toEqual(['1', '2', '3', '4', '5'].map((id) => ({ id })));
  await pageOf('a').load('https://login.other.example/');
  manager.deliverNotificationClick('a', '6');
  // Still the five from before: a page on a foreign host does not get the click.
  expect(clicked()).toHaveLength(5);
});
