import { expect, test } from 'vitest';
import { createTestViews, testService } from '../../../../testing/fixtures/test-views';
import { createMemoryHost } from '../../../../testing/memory-host/memory-host';

/** A service whose page stops answering whenever `state.isHung` says so; the person looks at another one. */
async function setup() {
  const host = createMemoryHost();
  const made = createTestViews(host, { services: [testService('a'), testService('b')] });
  const view = await made.open('a');
  await made.open('b');
  const state = { isHung: true };
  host.drive.page(view.page).answerCode(() => (state.isHung ? new Promise(() => {}) : 0));
  const pass = async (ms: number) => {
    await made.timers.advanceAsync(ms);
    await made.timers.advanceAsync(0);
  };
  return { host, ...made, view, state, pass };
}

test('a hidden page that misses two pings is loaded again, and the user hears of it', async () => {
  const { view, state, pass, toasts } = await setup();
  await pass(30_000 + 20_000 + 10_000 + 19_999);
  expect(view.page.isCrashed).toBe(false);
  await pass(1);
  expect(view.page.isCrashed).toBe(true);
  state.isHung = false;
  await pass(1_000);
  expect(view.page.isCrashed).toBe(false);
  expect(toasts).toEqual([{ kind: 'info', message: 'Service a stopped responding and was reloaded automatically.' }]);
});

test('an answer between two misses starts the count again', async () => {
  const { views, view, state, timers } = await setup();
  const check = async () => {
    const verdict = views.watchdog.watchdogRound(view, 1_000);
    await timers.advanceAsync(1_000);
    return verdict;
  };
  expect(await check()).toBe('suspect');
  state.isHung = false;
  expect(await check()).toBe('ok');
  state.isHung = true;
  expect(await check()).toBe('suspect');
});

test('a page that somebody looks at, or that waits for an answer, is never ended', async () => {
  const { views, view, timers } = await setup();
  const check = async () => {
    const verdict = views.watchdog.watchdogRound(view, 1_000);
    await timers.advanceAsync(1_000);
    return verdict;
  };
  await check();
  view.dialogPendingUntil = timers.monotonicMs() + 60_000;
  expect([await check(), views.watchdog.isSuspect('a')]).toEqual(['skip', false]);
  view.dialogPendingUntil = 0;
  views.stage.change({ activeId: 'a' });
  expect(await check()).toBe('skip');
});

test('the keyboard leaves a page that hangs, and comes back unless the person went on elsewhere', async () => {
  const { host, views, window, open } = await setup();
  const view = await open('b');
  const site = host.drive.page(view.page);
  const holder = () => (view.page.isFocused ? 'service' : window.page?.isFocused ? 'application' : null);
  view.page.focus();
  site.unresponsive();
  expect(holder()).toBe('application');
  views.stage.recheck();
  expect(holder()).toBe('application');
  site.responsive();
  expect(holder()).toBe('service');
  site.unresponsive();
  views.focus.noteCursor(0, false, true); // the person turned to a field of the application
  site.responsive();
  expect(holder()).toBe('application');
});

test('a hidden page that answers too late, when somebody has just opened it, is not called hung for good', async () => {
  const { host, views, view, runtime, pass } = await setup();
  const answers: Array<(value: number) => void> = [];
  host.drive.page(view.page).answerCode(() => new Promise((resolve) => answers.push(resolve)));
  await pass(30_000 + 20_000 + 10_000);
  views.stage.change({ activeId: 'a' });
  await pass(20_000);
  expect(runtime.get('a')?.error?.kind).toBe('unresponsive');
  answers.at(-1)?.(0);
  await pass(0);
  expect(runtime.get('a')?.error).toBeNull();
});

test('a hung page on screen is marked since its first silence, and the person’s reload brings it back', async () => {
  const { host, views, view, runtime, timers, pass } = await setup();
  const site = host.drive.page(view.page);
  site.unresponsive();
  const since = runtime.get('a')?.error?.since;
  timers.advance(5_000);
  site.unresponsive();
  expect(runtime.get('a')).toMatchObject({ status: 'ready', error: { kind: 'unresponsive', since } });
  expect(views.watchdog.forceCrashHung(view, 'user')).toBe(true);
  await pass(1_000);
  expect(runtime.get('a')).toMatchObject({ status: 'ready', error: null });
});
