/*
 * Drives the UI recovery through crashes, hangs, failed loads and reappearing windows, on an
 * in-memory host whose clock is advanced by hand. Each test begins with `setup`, which wires the
 * recovery to one window and page, attempts a first load and hands out the driver, the recorded
 * load times and the counters. A test then provokes an event, moves the clock by the exact wait
 * and looks at reloads, message boxes and hidden views. Where a promise is still pending, it must
 * settle before the assertions, because a timer callback only starts a load.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { createManualTimers } from '../../../../testing/fixtures/manual-timers';
import { createMemoryHost, type MemoryHostOptions } from '../../../../testing/memory-host/memory-host';
import { nullLogger } from '../../../base/logging/logger';
import { createUiRecovery } from './ui-recovery';

const ADDRESS = 'app://hv/index.html';
const MINUTE = 60_000;
/**
 * `setImmediate` fires after the queued promise callbacks have run, so chains that a timer or an
 * answer began are through by then.
 */
const settle = () => new Promise((resolve) => setImmediate(resolve));

async function setup(options: MemoryHostOptions & { isPrivate?: boolean } = {}) {
  // The spread comes last, so a test's own answer replaces the default, which chooses no button.
  const host = createMemoryHost({ answerMessageBox: () => null, ...options });
  const timers = createManualTimers();
  const window = host.createWindow({ kind: 'main', page: { partition: '' } });
  const page = window.page!;
  const drive = host.drive.page(page);
  const loads: number[] = [];
  // Stores the clock's reading at each start of a load, so that tests can check when a reload came
  // and not only that it came.
  page.onLoadingStarted(() => loads.push(timers.monotonicMs()));
  let areViewsHidden = false;
  let quits = 0;
  let repaints = 0;
  // The recovery calls `window.repaint()` at the moment of need, so replacing the method before or
  // after its creation would count alike.
  window.repaint = () => repaints++;
  const recovery = createUiRecovery({
    window,
    page,
    rendererUrl: ADDRESS,
    dialogs: host.dialogs,
    timers,
    log: nullLogger,
    lang: () => 'en',
    isPrivacyActive: () => options.isPrivate ?? false,
    neutralTitle: () => 'Crypto Markets',
    isShuttingDown: () => false,
    suspendViews(on) {
      areViewsHidden = on;
    },
    requestQuit: () => quits++,
  });
  // The recovery already listens here. A test with a broken document makes this load fail, and the
  // recovery must learn of it through its event, not through this rejection.
  await page.load(ADDRESS).catch(() => {});
  // Drops the first load, so that `loads` holds only what came after setup.
  loads.length = 0;
  /** It crashes and is loaded again after the given time. */
  async function crashAndWait(ms: number) {
    drive.crash();
    await timers.advanceAsync(ms);
    await settle();
  }
  return {
    host,
    timers,
    window,
    page,
    drive,
    loads,
    recovery,
    crashAndWait,
    areViewsHidden: () => areViewsHidden,
    quits: () => quits,
    repaints: () => repaints,
    boxes: host.drive.messageBoxes,
  };
}

test('reloads a crashed page ever later, and asks after the fourth crash in a row', async () => {
  const { page, crashAndWait, loads, timers, boxes, areViewsHidden } = await setup();
  // The waits add up: crashes at 0, 1, 5 and 15 seconds, with reloads at 1, 5 and 15. The fourth
  // crash gets no delay from the policy, so the views are hidden and the user is asked.
  for (const delayMs of [1_000, 4_000, 10_000]) {
    const crashedAt = timers.monotonicMs();
    await crashAndWait(delayMs);
    assert.equal(loads.at(-1), crashedAt + delayMs);
  }
  assert.ok(!areViewsHidden());
  // A whole minute passes to show that no further reload is scheduled once the question is open.
  await crashAndWait(MINUTE);
  assert.ok(page.isCrashed && areViewsHidden());
  assert.deepEqual(
    boxes.map(({ buttons }) => buttons),
    [['Reload', 'Quit']],
  );

  page.reload(); // for instance because the window was shown again
  await settle();
  assert.ok(boxes[0]?.signal?.aborted && !areViewsHidden());
});

test('forgets crashes that are long past', async () => {
  const { crashAndWait, loads, timers } = await setup();
  // Five crashes would pass the limit of three reloads if they were added up. Six minutes apart,
  // each one gets the first delay of one second again.
  for (let crash = 1; crash <= 5; crash++) {
    const crashedAt = timers.monotonicMs();
    await crashAndWait(6 * MINUTE);
    assert.equal(loads.at(-1), crashedAt + 1_000);
  }
});

/**
 * Buttons follow the order of the question, Reload and then Quit. Quitting is only requested, so
 * the page stays crashed in that row.
 */
const crashAnswers: Array<[button: number, quits: number, isBack: boolean]> = [
  [0, 0, true],
  [1, 1, false],
];
for (const [button, quits, isBack] of crashAnswers) {
  test(`carries out what the user chooses after many crashes: button ${button}`, async () => {
    const made = await setup({ answerMessageBox: () => button });
    // Ten seconds cover the longest of the three delays, so the page is back before each next
    // crash and the fourth one leads to the question.
    for (let crash = 1; crash <= 4; crash++) await made.crashAndWait(10_000);
    assert.deepEqual([made.quits(), !made.page.isCrashed], [quits, isBack]);
  });
}

test('gives a silent page ten seconds before it asks', async () => {
  const { drive, timers, boxes, areViewsHidden } = await setup();
  drive.unresponsive();
  // One millisecond short of the limit. The answer must cancel the wait altogether: the second
  // silence below needs its own full ten seconds.
  timers.advance(9_999);
  drive.responsive();
  timers.advance(MINUTE);
  assert.equal(boxes.length, 0);

  drive.unresponsive();
  timers.advance(10_000);
  assert.deepEqual([boxes.length, areViewsHidden()], [1, true]);
  drive.responsive();
  assert.deepEqual([boxes[0]?.signal?.aborted, areViewsHidden()], [true, false]);
});

test('waits on Escape, and asks again when the page stays silent', async () => {
  // Picks whichever button the box itself names for cancelling, as Escape does. The recovery takes
  // it as "wait": it shows the views again and starts another ten seconds, so the second box comes
  // at 20 seconds.
  const { drive, timers, boxes, areViewsHidden } = await setup({ answerMessageBox: (box) => box.cancelButton ?? null });
  drive.unresponsive();
  await timers.advanceAsync(10_000);
  assert.deepEqual([boxes.length, areViewsHidden()], [1, false]);
  await timers.advanceAsync(10_000);
  assert.equal(boxes.length, 2);
});

test('ends a hung page to load it again, which is no crash', async () => {
  const { drive, timers, boxes, loads, page, areViewsHidden, crashAndWait } = await setup({
    answerMessageBox: () => 0,
  });
  drive.unresponsive();
  await timers.advanceAsync(10_000);
  await settle();
  assert.ok(loads.length > 0 && !page.isCrashed && !areViewsHidden());
  // The page is back after one second, the delay of a first crash. Had the ended process been
  // counted, this crash would have had to wait four.
  await crashAndWait(1_000); // the first one that counts
  assert.deepEqual([boxes.length, page.isCrashed], [1, false]);
});

test('does not name the application while the privacy screen is on', async () => {
  const { drive, timers, boxes } = await setup({ isPrivate: true });
  drive.unresponsive();
  timers.advance(10_000);
  assert.equal(boxes[0]?.title, 'Crypto Markets');
  // Searches the whole serialised box, so the name may not slip in through the message or a button
  // either.
  assert.doesNotMatch(JSON.stringify(boxes[0]), /Halvana/);
});

test('a page that did not load is tried again when the window is shown', async () => {
  let isBroken = true;
  const { recovery, page, timers, loads } = await setup({
    loadDocument: () => (isBroken ? { error: { code: -6, description: 'ERR_FILE_NOT_FOUND' } } : {}),
  });
  // A failed load sets no timer; a minute without any attempt proves that only showing the window
  // leads to one.
  await timers.advanceAsync(MINUTE);
  assert.equal(loads.length, 0);
  isBroken = false;
  assert.ok(recovery.reviveIfDead('show', 0));
  // The first call noted the time of its reload, and within the grace period of 15 seconds a
  // second call is refused.
  assert.ok(!recovery.reviveIfDead('show', 0), 'one try at a time');
  await settle();
  assert.equal(page.url, ADDRESS);
});

type Answers = { answers: boolean; paints: 'painted' | 'hidden' | false };
/**
 * Showing the window repaints once in every row. The second repaint comes from the probe when the
 * page answers but does not confirm that it painted; only a page without an answer leads to a
 * question.
 */
const reappearances: Array<[name: string, page: Answers, repaints: number, questions: number]> = [
  ['painted', { answers: true, paints: 'painted' }, 1, 0],
  ['takes itself for hidden', { answers: true, paints: 'hidden' }, 2, 0],
  ['answers, but does not paint', { answers: true, paints: false }, 2, 0],
  ['does not answer', { answers: false, paints: false }, 1, 1],
];
for (const [name, { answers, paints }, repaintsWanted, questions] of reappearances) {
  test(`after 20 seconds in the background the page ${name}`, async () => {
    const { recovery, drive, window, timers, repaints, boxes } = await setup();
    const never = new Promise(() => {});
    // Code run without a world stands for the question whether the page answers, the other for
    // whether it paints. `false` falls through to a promise that stays pending.
    drive.answerCode((_, world) => (world === null ? answers || never : paints || never));
    window.focus();
    recovery.noteWindowHidden();
    timers.advance(20_000);
    recovery.noteWindowVisible('restore');
    // The question is due 18 seconds after the show: the probe reports silence after 8, and the
    // policy then waits its usual 10. Stopping at 17,999 ms pins the limit from both sides.
    await timers.advanceAsync(17_999);
    assert.equal(boxes.length, 0);
    await timers.advanceAsync(1);
    assert.deepEqual([repaints(), boxes.length], [repaintsWanted, questions]);
  });
}

test('nobody is asked about a silent page whose window is hidden again', async () => {
  const { recovery, drive, timers, boxes } = await setup();
  drive.answerCode(() => new Promise(() => {}));
  recovery.noteWindowHidden();
  recovery.noteWindowVisible('show');
  // By now the probe has reported its silence, but the policy's ten seconds are still running.
  // Hiding the window has to end that count.
  await timers.advanceAsync(8_000);
  recovery.noteWindowHidden();
  await timers.advanceAsync(MINUTE);
  assert.equal(boxes.length, 0);
});

test('a page that answers after all ends the question about it', async () => {
  const { recovery, drive, timers, boxes, areViewsHidden } = await setup();
  // Replaced by the real resolver once the probe asks, so the test can let the page answer after
  // the question has appeared.
  let answer = (_: unknown) => {};
  drive.answerCode((_, world) =>
    world === null ? new Promise((resolve) => (answer = resolve)) : new Promise(() => {}),
  );
  recovery.noteWindowHidden();
  recovery.noteWindowVisible('show');
  await timers.advanceAsync(18_000);
  assert.deepEqual([boxes.length, areViewsHidden()], [1, true]);
  answer(0);
  await settle();
  assert.deepEqual([boxes[0]?.signal?.aborted, areViewsHidden()], [true, false]);
});
