/*
 * Runs screen sharing from a service's request to the end of a share, against a host in memory and
 * a clock moved by hand. setup builds a world with three services; a test changes its fields and
 * then emits changed or lets time pass, so that running shares and an open picker notice. ask
 * plays the service that asks, and what it returns plays the person at the picker; capture then
 * fetches the granted source, as a page would. shareService chains these steps. Their order
 * matters: a capture without a granted request counts as a violation.
 */
import assert from 'node:assert/strict';
import { setTimeout as wait } from 'node:timers/promises';
import { test, vi } from 'vitest';
import type { CaptureChoice, Page, ScreenSource } from '../../../host/api';
import { callsDefaults, DEFAULT_SETTINGS, type Settings } from '../../../shared/app/settings';
import { createEvent } from '../../../shared/base/event';
import type { ScreenShareSourceList } from '../../../shared/sharing/screen-share';
import { createManualTimers } from '../../../testing/fixtures/manual-timers';
import { testService } from '../../../testing/fixtures/test-views';
import { createMemoryHost } from '../../../testing/memory-host/memory-host';
import { nullLogger } from '../../base/logging/logger';
import type { CaptureContext } from '../../services/views/capture/capture-facts';
import { NO_GATES } from '../../services/views/gates/gate-sources';
import { createScreenShare } from './screen-share-service';

const [MEET, DOCS, BANK] = ['meet-000001', 'docs-000002', 'bank-000003'] as const;
/**
 * Facts under which a request is granted; tests override single ones to have it refused or ended.
 */
const CALM: CaptureContext['facts'] = {
  catalogAllows: true,
  fromAllowedHost: true,
  isOffHost: false,
  isTransferring: false,
  isAutomated: false,
  isAppLocked: false,
  isPrivacyActive: false,
  isServiceLocked: false,
  isRemoteControlled: false,
  isVisible: true,
  isWindowFocused: true,
  localInputAgeMs: 10,
  lastInputRemote: false,
};

async function setup() {
  // Both now and the timers of the service come from this, so advance moves them together.
  const timers = createManualTimers();
  const screens: Array<ScreenSource & { isStopped: boolean }> = [];
  // One event for all screens: an emit reaches each one that is listened to, so tests tell them
  // apart by their place in screens.
  const ended = createEvent<void>(console.error);
  const host = createMemoryHost({
    // Takes the place of the browser's chooser and picks a screen at once, so each call adds one
    // entry to screens.
    chooseScreen() {
      const screen = {
        kind: 'screen' as const,
        size: { width: 1440, height: 900 },
        picture: async () => new Uint8Array([1]),
        isStopped: false,
        stop() {
          screen.isStopped = true;
        },
        onEnded: ended.on,
      };
      screens.push(screen);
      return screen;
    },
  });
  // Feeds settings, gates, lock and privacy screen alike, so one emit makes the listeners of all
  // four look at world again.
  const changed = createEvent<never>(console.error);
  const world = {
    facts: CALM,
    isAppLocked: false,
    lockedService: '',
    settings: { ...DEFAULT_SETTINGS, calls: callsDefaults() } as Settings,
    held: [] as string[],
    punished: 0,
    toasts: [] as string[],
  };
  const pages = new Map<string, Page>();
  host.createWindow({ kind: 'main' }).show();
  for (const id of [MEET, DOCS, BANK]) {
    const { page } = host.createView({ partition: id });
    await page.load(`https://${id}.example/`);
    pages.set(id, page);
  }
  const services = [MEET, DOCS, BANK].map((id) => testService(id, { name: id }));
  // Built anew at each call, so the facts are those of that moment; a context made before a lock
  // still says unlocked.
  const contextOf = (id: string): CaptureContext => ({
    instanceId: id,
    serviceType: 'chat',
    frameKind: 'main',
    frameHost: null,
    page: pages.get(id)!,
    frame: pages.get(id)!.mainFrame!,
    facts: { ...world.facts, isAppLocked: world.isAppLocked },
  });
  const share = createScreenShare({
    host,
    settings: {
      get: () => world.settings,
      onChange: (listener) => changed.on(() => listener(world.settings, world.settings)),
    },
    registry: { get: (id) => services.find((service) => service.id === id), list: () => services },
    views: {
      displayCaptureContext: (page) => contextOf([...pages].find(([, known]) => known === page)?.[0] ?? ''),
      gateSources: () => ({ ...NO_GATES, serviceLocked: (id) => id === world.lockedService }),
      onGatesChange: changed.on,
      pageOf: (id) => pages.get(id) ?? null,
      violation: () => void world.punished++,
      sleep: {
        // A service held twice is listed twice, and each release takes out one entry, so a
        // forgotten release stays visible in held.
        holdAwake(id) {
          world.held.push(id);
          return () => void world.held.splice(world.held.indexOf(id), 1);
        },
      },
    },
    neighbours: {
      lock: { isLocked: () => world.isAppLocked, onChange: changed.on },
      privacyScreen: { onChange: changed.on },
      liveView: { status: () => ({ sessions: [] }) },
    },
    activations: { register: () => () => {} },
    showWindow() {},
    notifyUser: ({ message }) => void world.toasts.push(message),
    lang: () => 'en',
    now: timers.monotonicMs,
    timers,
    log: nullLogger,
  });
  share.start();

  const picker = () => host.app.windows().find(({ kind }) => kind === 'picker');
  /** The service asks, and the picker is there to be read. */
  async function ask(id: string = MEET) {
    // Not awaited: a request that opens the picker settles only with an answer, which the test has
    // yet to give. The two waits let the code be loaded and the picker's page finish its load.
    const allowed = share.handlePermissionRequest(contextOf(id));
    await vi.dynamicImportSettled();
    await wait();
    const window = picker();
    // Undefined when the request was refused at once; click, list and choose then do nothing.
    const drive = window?.page && host.drive.page(window.page);
    if (window) host.drive.window(window).readyToShow();
    timers.advance(1_000);
    // The last one, since the page is told again when the request changes.
    const request = drive?.received.findLast(({ name }) => name === 'hv:screenShare:request');
    const { requestId = '' } = (request?.payload ?? {}) as { requestId?: string };
    return {
      allowed,
      wasPickerOpened: window !== undefined,
      click: (isInjected = false) => drive?.input('mouseDown', { isInjected }),
      list: (tab: string) => drive?.request('hv:screenShare:sources', requestId, tab) as Promise<ScreenShareSourceList>,
      choose: (token: string) => drive?.request('hv:screenShare:choose', { requestId, token }),
    };
  }
  const capture = (id: string = MEET) => {
    const page = pages.get(id)!;
    const asked = { page, frame: page.mainFrame, url: page.url };
    return share.handleDisplayMediaRequest(id, asked) as Promise<CaptureChoice | null>;
  };
  async function shareService(source: string = DOCS) {
    const { allowed, click, list, choose } = await ask();
    const token = (await list('service')).sources.find(({ label }) => label === source)!.token;
    // Listing services needs no click, but the choice does.
    click();
    assert.deepEqual(await choose(token), { ok: true });
    assert.equal(await allowed, true);
    return (await capture())!;
  }
  return { host, share, timers, world, pages, screens, changed, picker, ask, capture, shareService, ended };
}

test('a service gets the other one that a person chose, until either side ends it', async () => {
  const { share, world, pages, picker, shareService } = await setup();
  const choice = await shareService();
  assert.equal(choice.video, pages.get(DOCS)!.mainFrame);
  // Both services are held awake, the one that shows and the one that is shown.
  assert.deepEqual([picker(), share.status().shares[0]?.sourceLabel, world.held], [undefined, DOCS, [MEET, DOCS]]);
  choice.onEnded!();
  assert.deepEqual([share.status().shares, world.held], [[], []]);

  const again = await shareService();
  share.stopSharing('all');
  assert.deepEqual([again.signal!.aborted, share.status().shares], [true, []]);
});

test('only a decision of the person at the computer counts, and each opens the chooser once', async () => {
  const { timers, screens, ask, share } = await setup();
  const { list, click, choose, allowed } = await ask();
  // An injected click is not the person's, so no chooser opens.
  click(true);
  assert.equal((await list('screen')).state, 'unavailable');
  timers.advance(1_000);
  click();
  const { sources } = await list('screen');
  assert.equal(sources[0]!.detail, '1440×900');
  assert.equal((await list('screen')).state, 'unavailable');

  const refused = { ok: false, reason: 'no_local_input' };
  // A click is good for a choice only for a while: 3,001 ms later it no longer counts.
  timers.advance(3_001);
  assert.deepEqual(await choose(sources[0]!.token), refused);
  click();
  timers.advance(200);
  click(); // a double click
  // Two clicks 200 ms apart leave nothing that counts as a decision.
  assert.deepEqual(await choose(sources[0]!.token), refused);
  timers.advance(500);
  // After 500 ms of rest a click counts again, and it serves both calls below: a wrong token does
  // not use it up.
  click();
  assert.deepEqual(await choose('another-request-s-token'), { ok: false, reason: 'invalid_source' });
  assert.deepEqual(await choose(sources[0]!.token), { ok: true });
  assert.equal(await allowed, true);
  // The picker is gone, yet the screen runs on, because the chosen source was handed over and not
  // dropped.
  assert.deepEqual([screens[0]!.isStopped, share.status().pickerOpen], [false, false]);
});

test('a screen that was chosen is captured no longer than somebody sees it', async () => {
  const { screens, ask, capture, share, timers, ended } = await setup();
  const first = await ask();
  first.click();
  await first.list('screen');
  // The person looks but never chooses; when the time is up, the capture must stop along with the
  // picker.
  timers.advance(60_000);
  assert.deepEqual([await first.allowed, screens[0]!.isStopped], [false, true]);

  const second = await ask();
  second.click();
  const stopped = await second.list('screen');
  ended.emit(); // by the browser's own Stop
  // The token went with its screen. The click itself was good, or the answer would be
  // no_local_input.
  assert.deepEqual(await second.choose(stopped.sources[0]!.token), { ok: false, reason: 'invalid_source' });
  timers.advance(1_000);
  second.click();
  const { sources } = await second.list('screen');
  await second.choose(sources[0]!.token);
  await second.allowed;
  await capture();
  // Index 2, because the screen that the browser's Stop ended was index 1.
  assert.equal(screens[2]!.isStopped, false);
  ended.emit();
  assert.deepEqual([screens[2]!.isStopped, share.status().shares], [true, []]);
});

test('a lock closes the picker and ends what it covers', async () => {
  const { world, changed, ask, share, shareService } = await setup();
  const choice = await shareService();
  // BANK has no part in the share, so its lock changes nothing; DOCS is what is shown, and its
  // lock ends the share.
  world.lockedService = BANK;
  changed.emit(undefined as never);
  assert.equal(share.status().shares.length, 1);
  world.lockedService = DOCS;
  changed.emit(undefined as never);
  assert.deepEqual([choice.signal!.aborted, share.status().shares], [true, []]);

  // DOCS is still locked and MEET is the one asking, which leaves BANK alone to be offered.
  const { allowed, list } = await ask();
  assert.deepEqual(
    (await list('service')).sources.map(({ label }) => label),
    [BANK],
  );
  world.isAppLocked = true;
  changed.emit(undefined as never);
  assert.equal(await allowed, false);
});

test('the person hears of a picker that could not open or that somebody from afar has ended, and of no other end', async () => {
  const { host, world, ask, picker, timers } = await setup();
  const unused = await ask();
  timers.advance(60_000);
  assert.deepEqual([await unused.allowed, world.toasts], [false, []]);
  const { allowed } = await ask();
  host.drive.page(picker()!.page!).crash();
  assert.equal(await allowed, false);
  assert.match(world.toasts.join(), /could not be opened/);
  const ended = await ask();
  world.facts = { ...CALM, isRemoteControlled: true };
  // No event is emitted here: the check that runs each second finds the change.
  timers.advance(1_000);
  assert.equal(await ended.allowed, false);
  assert.match(world.toasts.join(), /using meet-000001 through Live View/);
});

test('a lock or a stop while the first request waits for its code keeps the picker shut', async () => {
  const locked = await setup();
  const stopped = await setup();
  const questions = [locked.ask(), stopped.ask()];
  // Both requests are under way with contexts made before this, so the refusal must come from
  // looking again after the load.
  locked.world.isAppLocked = true;
  await stopped.share.stop();
  for (const { allowed, wasPickerOpened } of await Promise.all(questions)) {
    assert.deepEqual([await allowed, wasPickerOpened], [false, false]);
  }
});

test('the sixth request of a minute is refused, also when the others were', async () => {
  const { ask, timers, world, picker } = await setup();
  world.facts = { ...CALM, localInputAgeMs: null };
  // Refused because localInputAgeMs is null, but counted all the same.
  for (let count = 0; count < 5; count++) assert.equal(await (await ask()).allowed, false);
  world.facts = CALM;
  // Five came before, and each ask moves the clock by one second, so all five lie within the
  // minute.
  assert.deepEqual([await (await ask()).allowed, picker()], [false, undefined]);
  // By the next ask even the sixth request is 61 seconds old, so none is counted any more.
  timers.advance(60_000);
  await ask();
  assert.ok(picker());
});

test('who captures without the picker is stopped, and may not ask again', async () => {
  const { ask, capture, share, world } = await setup();
  assert.equal(await capture(), null);
  assert.deepEqual([world.punished, share.status().blocked], [1, [MEET]]);
  assert.equal(await (await ask()).allowed, false);
});

test('a bar above all programs says what goes on, until the person puts it away or nothing is shared', async () => {
  const { host, share, world, changed, ask, capture, ended, shareService, timers } = await setup();
  const bar = () => host.drive.floatingBar;
  await shareService();
  assert.equal(bar()?.text, `${MEET} is sharing your screen`);
  await shareService(BANK); // shows one more thing in the same meeting
  // Two shares but one service, so the text mentions no others.
  assert.equal(bar()?.text, `${MEET} is sharing your screen`);

  const { click, list, choose, allowed } = await ask();
  click();
  await choose((await list('screen')).sources[0]!.token);
  await allowed;
  await capture();
  assert.equal(bar(), null); // the screen's picture would show it, and the browser has a bar of its own
  // Only the screen's share listens to ended; the two service shares go on, and the bar comes back
  // for them.
  ended.emit();
  assert.equal(bar()?.text, `${MEET} is sharing your screen`);

  // Lets the shares outlive the lock, so that the bar can be seen without the service's name.
  world.settings = {
    ...world.settings,
    calls: { ...callsDefaults(), screenShare: { ...callsDefaults().screenShare, stopOnLock: false } },
  };
  world.isAppLocked = true;
  changed.emit(undefined as never);
  assert.equal(bar()?.text, 'Your screen is being shared');
  world.isAppLocked = false;
  bar()?.onClosed();
  assert.equal(bar(), null);

  timers.advance(1_000);
  // A new share brings back the bar that the person had put away. Its Stop then ends all shares,
  // the two older ones included.
  await shareService();
  bar()
    ?.buttons.find(({ label }) => label === 'Stop')
    ?.run();
  assert.deepEqual([bar(), share.status().shares], [null, []]);
});

test('the vendor can switch sharing off for this run', async () => {
  const { share, shareService } = await setup();
  const choice = await shareService();
  share.setServerOff();
  assert.equal(choice.signal!.aborted, true);
  // The setting is still on, so the reason named is the server.
  assert.deepEqual([share.status().enabled, share.status().disabledReason], [false, 'server']);
});
