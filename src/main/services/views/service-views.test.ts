/*
 * Runs the service views against a host that lives in memory, with timers that move only when a
 * test advances them. A test builds its own set with `setup`, opens a service, plays the site or
 * the passing of time through `host.drive` and `timers`, and then reads the outcome from
 * `runtime`, the view or a list of requested addresses. Loading goes through promises, so
 * `advanceAsync(0)` often follows a step to let that work settle before anything is checked.
 */
import { expect, test } from 'vitest';
import {
  createTestViews,
  type TestViewsOptions,
  testDefinition,
  testService,
} from '../../../testing/fixtures/test-views';
import { createMemoryHost, type MemoryHostOptions } from '../../../testing/memory-host/memory-host';
import type { StageFacts } from './stage';

/**
 * The first argument shapes the services, hooks and clock; the second shapes the host, for example
 * what `loadDocument` answers.
 */
function setup(options: TestViewsOptions = {}, hostOptions: MemoryHostOptions = {}) {
  const host = createMemoryHost(hostOptions);
  return { host, ...createTestViews(host, options) };
}

test('opens a service in its own storage, shows it and gives it the keyboard', async () => {
  const { views, runtime, open } = setup();
  views.openView('a');
  // Read before anything is awaited: the status changes within the call itself, while the page is
  // still to come.
  expect(runtime.get('a')?.status).toBe('loading');
  const { page, view } = await open();
  expect(page.url).toBe('https://chat.example/');
  expect(page.session.partition).toBe('persist:svc-a');
  expect(runtime.get('a')?.status).toBe('ready');
  expect([view.isVisible, view.bounds.x, page.isFocused]).toEqual([true, 200, true]);
});

test('nothing is requested without the network route, and the page comes by itself once the route heals', async () => {
  let isBroken = true;
  const requested: string[] = [];
  const network = {
    name: 'network',
    onSession() {
      // The flag is read at each attempt, so clearing it later heals the route for the next one.
      if (isBroken) throw new Error('tunnel down');
    },
  };
  const { views, runtime, timers } = setup(
    { hooks: [network] },
    {
      loadDocument(url) {
        requested.push(url);
        return {};
      },
    },
  );
  views.stage.change({ activeId: 'a' });
  views.openView('a');
  await timers.advanceAsync(0);
  expect(runtime.get('a')).toMatchObject({ status: 'error', error: { kind: 'proxy', code: 'NETWORK_SETUP_FAILED' } });
  // The failed setup leaves no view behind, and the loader was never asked.
  expect([views.stage.views.size, requested.length]).toEqual([0, 0]);

  isBroken = false;
  // Nobody opens the service again here; the passing of five seconds alone has to bring it back.
  await timers.advanceAsync(5_000);
  await timers.advanceAsync(0);
  expect(requested).toEqual(['https://chat.example/']);
  expect(runtime.get('a')).toMatchObject({ status: 'ready', error: null });
});

test('a failed page tries again with growing pauses and forgets them after a success', async () => {
  let isOffline = true;
  const { views, runtime, timers, open } = setup(
    {},
    {
      loadDocument: () => (isOffline ? { error: { code: -106, description: 'ERR_INTERNET_DISCONNECTED' } } : {}),
    },
  );
  const view = await open();
  // `retryAt` is a date in text form, so it is parsed and compared with the timers' time, giving
  // the pause that is left in milliseconds.
  const retriesIn = () => Date.parse(runtime.get('a')?.error?.retryAt ?? '') - timers.monotonicMs();
  expect(runtime.get('a')?.error?.kind).toBe('offline');
  expect(retriesIn()).toBe(5_000);
  expect(view.view.isVisible).toBe(false);
  await timers.advanceAsync(5_000);
  await timers.advanceAsync(0);
  // The first failure set a pause of 5,000 ms. The attempt at its end failed too, so the next
  // pause is 10,000 ms.
  expect(retriesIn()).toBe(10_000);
  isOffline = false;
  // Called while the 10,000 ms pause is still running, so the success must also drop the waiting
  // retry; the empty `pending()` below proves it.
  views.recovery.retryOnActivate(view);
  await timers.advanceAsync(0);
  expect(runtime.get('a')?.status).toBe('ready');
  expect(view.retries.pending()).toEqual([]);
  isOffline = true;
  view.page.reload();
  await timers.advanceAsync(0);
  // Without the reset after the success, this failure would go on from 10,000 ms instead of
  // starting at 5,000 again.
  expect(retriesIn()).toBe(5_000);
});

test('a crashed page comes back three times, then rests while the person looks at it', async () => {
  const { host, views, runtime, timers, open } = setup();
  const view = await open();
  const page = host.drive.page(view.page);
  for (const delayMs of [1_000, 4_000, 10_000]) {
    page.crash();
    expect(runtime.get('a')?.status).toBe('loading');
    // Stops one millisecond short, then takes the last one, which pins the pause exactly: at 999
    // ms the page is still crashed, at 1,000 it loads.
    await timers.advanceAsync(delayMs - 1);
    expect(view.page.isCrashed).toBe(true);
    await timers.advanceAsync(1);
    await timers.advanceAsync(0);
    expect(runtime.get('a')?.status).toBe('ready');
  }
  // The fourth crash finds the three attempts used up, so the error carries no time for a retry.
  page.crash();
  expect(runtime.get('a')?.error).toMatchObject({ code: 'crashed', retryAt: null });
  await timers.advanceAsync(2 * 60_000);
  expect(view.page.isCrashed).toBe(true);
  views.stage.change({ activeId: null }); // the person left
  await timers.advanceAsync(5 * 60_000);
  await timers.advanceAsync(0);
  expect(runtime.get('a')?.status).toBe('ready');
});

test('a page that crashed as soon as it answered is not shown while it waits to load again', async () => {
  const { host, views, timers } = setup();
  views.stage.change({ activeId: 'a' });
  const { page, view } = views.openView('a')!;
  // Runs at each commit, so the retries crash as well and the page never gets past its first
  // answer.
  page.onCommitted(() => host.drive.page(page).crash());
  // Small steps let the promises settle between timers. With pauses of 1, 4 and 10 seconds, the
  // crashes fall near seconds 0, 1 and 5, so second 12 lies inside the third pause.
  for (let seconds = 0; seconds < 12; seconds++) await timers.advanceAsync(1_000);
  expect([page.isCrashed, view.isVisible]).toEqual([true, false]);
});

/**
 * Each row holds a name, the pause after each crash, and the time at which the features are ready.
 * A first retry is due after 1,000 ms, so 500 falls before it and 5,000 after it. In the last row
 * the fourth crash comes at 15,000 ms, when no retry is left, and the features are ready at
 * 20,000.
 */
const endsBeforeReady: Array<[string, number[], number]> = [
  ['before it is tried again', [0], 500],
  ['after it was tried again', [0], 5_000],
  ['when it is tried no more', [1_000, 4_000, 10_000, 0], 20_000],
];
for (const [when, pausesMs, readyAfterMs] of endsBeforeReady) {
  test(`a page that ends while its features are set up comes once they are ready: ${when}`, async () => {
    const slow = { name: 'privacy', onSession: () => new Promise<void>((done) => timers.after(readyAfterMs, done)) };
    const { host, views, runtime, timers } = setup({ hooks: [slow] });
    const view = views.openView('a')!;
    for (const pauseMs of pausesMs) {
      host.drive.page(view.page).crash();
      await timers.advanceAsync(pauseMs);
    }
    // Counts the full time again on top of the pauses, so the features are certainly ready by the
    // end: the last row reaches 35,000 ms.
    await timers.advanceAsync(readyAfterMs);
    await timers.advanceAsync(0);
    expect([runtime.get('a')?.status, view.page.url]).toEqual(['ready', 'https://chat.example/']);
  });
}

test('a page that was in use when it crashed gets the keyboard back', async () => {
  const { host, window, timers, open } = setup();
  const { page } = await open();
  page.focus();
  host.drive.page(page).crash();
  // While the page is dead the keyboard goes to the window's own page, so typing does not land
  // nowhere.
  expect([page.isFocused, window.page?.isFocused]).toEqual([false, true]);
  await timers.advanceAsync(1_000);
  await timers.advanceAsync(0);
  expect(page.isFocused).toBe(true);
});

test('a page that was stopped for capturing the screen stays stopped', async () => {
  const { host, runtime, timers, open } = setup();
  const view = await open();
  // Set before the page is killed, because the crash is judged by it.
  view.violationAt = timers.monotonicMs();
  host.drive.page(view.page).crash('killed');
  // An ordinary crash is mended after one second, so a minute without a reload shows that none is
  // planned.
  await timers.advanceAsync(60_000);
  expect(runtime.get('a')?.error?.code).toBe('screen_share_violation');
  expect(view.page.isCrashed).toBe(true);
});

test('switching, overlays, locks and the privacy screen hide a page and never load it again', async () => {
  let loads = 0;
  const { views, open } = setup(
    { services: [testService('a'), testService('b')] },
    {
      loadDocument() {
        loads++;
        return {};
      },
    },
  );
  const { stage } = views;
  const first = await open('a');
  const second = await open('b');
  const shown = () => [first.view.isVisible, second.view.isVisible];
  expect(shown()).toEqual([false, true]);
  // Applied in turn on the same stage. Each entry lifts the previous cover in the same change that
  // sets its own, so one cover at a time is tested and no moment lies between them.
  const covers: Array<Partial<StageFacts>> = [
    { overlayOpen: true },
    { overlayOpen: false, isAppLocked: true },
    { isAppLocked: false, uiSuspended: true },
  ];
  for (const cover of covers) {
    stage.change(cover);
    expect(shown()).toEqual([false, false]);
  }
  stage.change({ uiSuspended: false, activeId: 'a' });
  expect(shown()).toEqual([true, false]);
  // One load for each of the two opened services; hiding and showing added none.
  expect(loads).toBe(2);
});

test('a changed record reloads only when the page has to notice', async () => {
  const loads: string[] = [];
  // With no hosts in the definition, the allowed hosts come from the address alone, which the last
  // check relies on.
  const { change, open, timers } = setup(
    { definitions: [testDefinition({ allowedHosts: [] })] },
    {
      loadDocument(url) {
        loads.push(url);
        return {};
      },
    },
  );
  const view = await open();
  // Neither the name nor the zoom needs a new document, so the count stays at one.
  await change('a', { name: 'New name', zoom: 1.5 });
  await timers.advanceAsync(0);
  expect(loads).toHaveLength(1);
  await change('a', { pageVisibility: 'browser' });
  await timers.advanceAsync(0);
  expect(loads).toHaveLength(2);
  await change('a', { url: 'https://other.example/' });
  await timers.advanceAsync(0);
  expect(loads[2]).toBe('https://other.example/');
  expect(view.allowedHosts).toEqual(['other.example']);
});

test('a view that is closed while its features are set up never loads', async () => {
  const requested: string[] = [];
  let finish = () => {};
  const slow = {
    name: 'privacy',
    onSession: () =>
      new Promise<void>((resolve) => {
        // Keeps the promise open until the test calls `finish`, so the view can be closed in the
        // middle of the setup.
        finish = resolve;
      }),
  };
  const { views, timers } = setup(
    { hooks: [slow] },
    {
      loadDocument(url) {
        requested.push(url);
        return {};
      },
    },
  );
  const view = views.openView('a')!;
  // Lets the hook start, which replaces the empty `finish`; otherwise the call below could do
  // nothing.
  await timers.advanceAsync(0);
  views.destroyEntry(view, 'disable');
  finish();
  await timers.advanceAsync(0);
  expect(requested).toEqual([]);
});

test('makes no view for a disabled, unknown or blocked service and says why', () => {
  const { views, runtime } = setup({
    services: [
      testService('off', { enabled: false }),
      testService('old', { type: 'gone' }),
      testService('file', { url: 'file:///etc/passwd' }),
      testService('a'),
    ],
  });
  const { openView } = views;
  expect([openView('off'), openView('old'), openView('file')]).toEqual([null, null, null]);
  expect(runtime.get('old')?.error?.kind).toBe('unknown_type');
  expect(runtime.get('file')?.error?.code).toBe('ERR_INVALID_URL');
  // The other gates are copied, since the change replaces the whole object. Service `a` is enabled
  // and valid, so null can come only from this gate.
  views.stage.change({ gates: { ...views.stage.gates, transferOutgoing: () => true } });
  expect(openView('a')).toBeNull();
});

test('an unread count in the title rises at once and falls only when it stays away', async () => {
  let lateMs = 0; // how far the clock is behind the timers
  const { host, runtime, timers, open } = setup({ deps: { now: () => timers.monotonicMs() - lateMs } });
  const { page } = await open();
  const { setTitle } = host.drive.page(page);
  const unread = () => runtime.get('a')?.unread;
  setTitle('(3) Chat');
  expect(unread()).toBe(3);
  setTitle('Chat');
  expect(unread()).toBe(3);
  // After 3,001 ms on the timers the clock has moved by just 3,000. A timer due at 3,000 would
  // read 2,999 on the clock, so the count must still fall when a timer runs slightly ahead.
  lateMs = 1;
  await timers.advanceAsync(3_001);
  expect(unread()).toBe(0);
});

test('a page that vanishes takes its popups along and leaves the service idle', async () => {
  const { host, runtime, views, window, open } = setup();
  const view = await open();
  const site = host.drive.page(view.page);
  // Gives the popup a person's click to stand on.
  site.input('mouseDown');
  const popup = site.openWindow('https://chat.example/call')!;
  view.page.close();
  expect(runtime.get('a')).toMatchObject({ status: 'idle', error: null });
  // Evaluated from left to right: the popup and the window are read before `openView` makes a new
  // view, whose page must not be the closed one.
  expect([popup.isDestroyed, window.views, views.openView('a')?.page === view.page]).toEqual([true, [], false]);
});

test('what a closing page still reports does not reach its service', async () => {
  const { host, runtime, views, open } = setup();
  const view = await open();
  const site = host.drive.page(view.page);
  views.destroyEntry(view, 'hibernate');
  // Gives the late reports below a settled state that they could spoil: a count of 9, a hang and a
  // navigation.
  runtime.patch('a', { status: 'hibernated' });
  site.setTitle('(9) Chat');
  site.unresponsive();
  await site.navigate('about:blank');
  expect(runtime.get('a')).toMatchObject({ status: 'hibernated', unread: 0, error: null });
});
