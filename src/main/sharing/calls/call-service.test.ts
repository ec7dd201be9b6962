/*
 * Plays calls through the whole call service against a pretended page and a manual clock, so
 * minutes pass without waiting. `setup` builds a mutable `world` that the service reads through
 * its dependencies and also writes its effects to: notices, withdrawals, holds and opened windows.
 * A test changes the world or the page, emits the change, advances the time and then compares what
 * was left behind. Changing a setting alone is not heard; `change` has to follow it. Several tests
 * also require that no timer is left once a call is over.
 */
import assert from 'node:assert/strict';
import { onTestFinished, test } from 'vitest';
import type { Page } from '../../../host/api';
import { applySettingsPatch, DEFAULT_SETTINGS, type SettingsPatch } from '../../../shared/app/settings';
import { createEvent } from '../../../shared/base/event';
import type { ServiceRuntimeState } from '../../../shared/services/runtime-state';
import type { ServiceInstance } from '../../../shared/services/service';
import { createManualTimers } from '../../../testing/fixtures/manual-timers';
import { testService } from '../../../testing/fixtures/test-views';
import { nullLogger as log } from '../../base/logging/logger';
import type { SystemNotificationOptions } from '../../desktop/notifications/system-notice';
import { createCallService } from './call-service';
import type { CallServiceDeps } from './call-service-deps';

const [CHAT, MAIL] = ['chat-000001', 'mail-000002'] as const;

/** A page in which the test makes sound, and shows the dialog of a call. */
function playedPage() {
  // One event per page signal that is listened to. An error in a listener fails the test instead
  // of disappearing.
  const changes = Object.fromEntries(
    ['onDestroyed', 'onProcessGone', 'onCommitted', 'onLoadFailed', 'onNavigatedInPage', 'onAudibleChanged'].map(
      (name) => [name, createEvent<unknown>((error) => assert.fail(String(error)))],
    ),
  );
  // These facts are the page's own fields after `Object.assign`, so a test that sets
  // `page.isAudible` changes what the service reads. The matching event must still be emitted.
  const facts = { url: 'https://chat.example/', isAudible: false, isDestroyed: false, isCrashed: false };
  const page = Object.assign(facts, {
    isLoadingMainFrame: false,
    dialog: { ringing: false, kind: null as string | null, caller: null as string | null },
    looks: 0,
    mainFrame: {
      // Answers the search for a dialog with whatever the test has set, and counts the looks so
      // that a test can prove there were none.
      runIsolated: async () => {
        page.looks++;
        return page.dialog;
      },
    },
    emit: (name: string, news?: object) => changes[name]!.emit(news),
    ...Object.fromEntries(Object.entries(changes).map(([name, event]) => [name, event.on])),
  });
  return page;
}

function setup({ services = [], wishes = {} }: { services?: ServiceInstance[]; wishes?: SettingsPatch } = {}) {
  const timers = createManualTimers();
  const changed = createEvent<void>((error) => assert.fail(String(error)));
  // One object for both directions: the upper fields are what the service finds, the lists and the
  // set below them are what it did.
  const world = {
    services: services.length > 0 ? services : [testService(CHAT, { type: 'whatsapp', name: 'Kerja' })],
    settings: applySettingsPatch(DEFAULT_SETTINGS, wishes),
    states: {} as Record<string, Partial<ServiceRuntimeState>>,
    isLocked: false,
    isPrivate: false,
    mayAnnounce: true,
    awake: new Set<string>(),
    notices: [] as SystemNotificationOptions[],
    withdrawn: [] as string[],
    opened: [] as string[],
  };
  const page = playedPage();
  const onChange = (listener: () => void) => changed.on(listener);
  const get = (id: string) => world.services.find((service) => service.id === id);
  // A single event stands for changes of the settings, registry, runtime, lock and privacy screen,
  // so one `change()` makes the service read all of them again.
  const deps = {
    settings: { get: () => world.settings, onChange },
    registry: { get, list: () => world.services, onChange },
    runtime: { get: (id: string) => world.states[id], onChange },
    views: {
      // The same object that the tests pass as `senderPage`, so its messages count as coming from
      // the main page and not from a popup. Other services have no page.
      pageOf: (id: string) => (id === CHAT ? (page as unknown as Page) : null),
      activate: (id: string) => void world.opened.push(id),
      sleep: {
        wake: (id: string) => void world.opened.push(`wake ${id}`),
        // A set shows which services are held now, and a release empties it; a list would show
        // just that a hold once began.
        holdAwake(id: string) {
          world.awake.add(id);
          return () => void world.awake.delete(id);
        },
      },
    },
    notifications: {
      mayAnnounce: () => world.mayAnnounce,
      showSystem: (notice: SystemNotificationOptions) => void world.notices.push(notice),
      closeSystemByTagPrefix: (tag: string) => void world.withdrawn.push(tag),
      dropHeld: (id: string, notificationId: string) => void world.withdrawn.push(`${id} ${notificationId}`),
    },
    neighbours: {
      lock: { onChange, isLocked: () => world.isLocked, contentHidden: () => false, isServiceLocked: () => false },
      privacyScreen: { onChange, isActive: () => world.isPrivate },
    },
    showWindow: () => void world.opened.push('window'),
    lang: () => 'en' as const,
    // Moves with the manual clock, so the time of day and the monotonic time never drift apart
    // during a test.
    now: () => 1_800_000_000_000 + timers.monotonicMs(),
    timers,
    log,
  };
  const calls = createCallService(deps as unknown as CallServiceDeps);
  // Hands over the page before the start, as its events are heard only after this.
  calls.viewHook.onView?.({ instance: world.services[0]!, page } as never);
  calls.start();
  // Runs after a failed test as well, so no listener or timer outlives it.
  onTestFinished(calls.stop);
  // Advances asynchronously because a look at the page answers through a promise, which needs its
  // turn before the next timer.
  const seconds = (count: number) => timers.advanceAsync(count * 1_000);
  return { calls, world, page, timers, seconds, change: changed.emit, senderPage: page as unknown as Page };
}

const ringing = { id: 'n-1', title: 'Ana', body: 'Incoming voice call' };

test('a dialog and sound alone ring, are announced, keep the page awake, and are answered by its connection', async () => {
  const { calls, world, page, timers, seconds, senderPage } = setup();
  const titles = () => world.notices.map(({ title }) => title);
  assert.equal(timers.pending(), 0, 'nothing runs without a call');

  // Sound raises the suspicion; the dialog is then found by a search, which is why no event is
  // emitted for it.
  page.isAudible = true;
  page.emit('onAudibleChanged');
  page.dialog = { ringing: true, kind: 'video', caller: 'Ana' };
  await seconds(2);
  const [call] = calls.status().calls;
  assert.deepEqual([call?.state, call?.kind, call?.caller], ['ringing', 'video', 'Ana']);
  assert.deepEqual([...world.awake], [CHAT]);
  // Two seconds in, the call rings already but our notice is held back; by four seconds the page
  // has stayed silent and the notice appears.
  assert.deepEqual(titles(), [], 'the page may still tell of it');

  await seconds(2);
  assert.equal(world.notices.length, 1);
  const { title, body, privateBody, onClick, tag } = world.notices[0]!;
  assert.deepEqual(
    [title, body, privateBody],
    ['Incoming video call in Kerja', 'Ana · Open to answer', 'Incoming call'],
  );
  // The service appears once in the list, at its end: the click made while locked shows the window
  // without activating the chat.
  world.isLocked = true;
  onClick!();
  world.isLocked = false;
  onClick!();
  assert.deepEqual(world.opened, ['window', 'window', 'window', CHAT]);

  page.dialog = { ringing: false, kind: null, caller: null };
  // Being connected and sending together is what answers the call, while the dialog disappears at
  // the same time.
  calls.handleServiceMedia(CHAT, senderPage, { k: 'pc', connected: 1, sending: 1 });
  await seconds(4);
  assert.equal(calls.inCall(CHAT), true);
  assert.equal(calls.capturing(), true);
  assert.deepEqual(world.withdrawn, [tag]);
  // A minute of an answered call must leave this count as it was, since the search depends on
  // suspicion.
  const looks = page.looks;
  await seconds(60);
  assert.equal(page.looks, looks, 'a call that goes on needs no looking');

  page.isAudible = false;
  page.emit('onCommitted'); // the page was left
  // Long enough for the signals of the old page to run out; then the hold and the last timer must
  // be gone too.
  await seconds(40);
  assert.deepEqual([calls.status(), world.awake.size], [{ available: true, enabled: true, calls: [] }, 0]);
  assert.equal(timers.pending(), 0);
});

test("the page's own notification makes ours needless", async () => {
  const { calls, world, seconds } = setup();
  calls.observeNotification(CHAT, ringing);
  // Longer than the four seconds after which the silent page of the first test got a notice.
  await seconds(5);
  assert.deepEqual([calls.inCall(CHAT), world.notices], [true, []]);
  calls.observeNotificationClose(CHAT, 'n-1');
  // Checked before any time passes, while the call itself is allowed a few seconds to end.
  assert.deepEqual(world.withdrawn, [`${CHAT} n-1`], 'at once');
  await seconds(5);
  assert.equal(calls.inCall(CHAT), false);
});

test("a page's notification of a call is withdrawn once nobody rings, and no other", async () => {
  const { calls, world, seconds, senderPage } = setup();
  // An ordinary message, closed again: it is no call, so its id must never turn up among the
  // withdrawn ones.
  calls.observeNotification(CHAT, { id: 'n-0', title: 'Ana', body: 'hi' });
  calls.observeNotificationClose(CHAT, 'n-0');
  calls.observeNotification(CHAT, ringing);
  // Still ringing after twenty seconds, so the notification has to stay until the connection
  // answers.
  await seconds(20);
  assert.deepEqual(world.withdrawn, []);
  calls.handleServiceMedia(CHAT, senderPage, { k: 'pc', connected: 1, sending: 1 }); // answered
  await seconds(5);
  assert.deepEqual(world.withdrawn, [`${CHAT} n-1`]);
});

test('only who may read them learns names, and the hub only what the user lets it know', () => {
  // The hub may read the first service, so it learns the caller there. The second has no such
  // permission set: the hub sees that a call rings, but not from whom.
  const web = { read: true, send: false };
  const services = [testService(CHAT, { type: 'whatsapp', web }), testService(MAIL, { type: 'telegram' })];
  const { calls, world, change } = setup({ services });
  const heard: number[] = [];
  calls.onHubSnapshot(() => heard.push(calls.hubSnapshot().length));
  calls.observeNotification(CHAT, ringing);
  // Here the title holds the words of the call, so the name is taken from the body; in `ringing`
  // it is the other way round.
  calls.observeNotification(MAIL, { id: 'n-2', title: 'Incoming call', body: 'Budi' });

  const names = () => ({
    window: calls
      .status()
      .calls.map(({ caller }) => caller)
      .sort(),
    hub: calls
      .hubSnapshot()
      .map(({ account, caller }) => `${account} ${caller}`)
      .sort(),
  });
  assert.deepEqual(names(), { window: ['Ana', 'Budi'], hub: [`${CHAT} Ana`, `${MAIL} undefined`] });

  // A service in transfer disappears from the hub but stays in the window's list, where opening it
  // is refused.
  world.states[MAIL] = { transfer: { key: 'k', direction: 'outgoing', mode: 'move' } };
  // The privacy screen takes the names from both sides and leaves the calls themselves.
  world.isPrivate = true;
  change();
  assert.deepEqual(names(), { window: [null, null], hub: [`${CHAT} undefined`] });
  assert.throws(() => calls.open(MAIL), { code: 'transfer_in_progress' });

  world.settings = applySettingsPatch(world.settings, { calls: { web: { notify: false } } });
  change();
  assert.deepEqual([names().window.length, names().hub.length], [2, 0]);
  // The lengths at each announcement: one call, two calls, one after the transfer began, none once
  // the web was not to be told.
  assert.deepEqual(heard, [1, 2, 1, 0]);

  // Adds nothing to `heard`, as the hub's list was empty already; the window's list and the holds
  // are emptied here.
  world.settings = applySettingsPatch(world.settings, { calls: { detect: { enabled: false } } });
  change();
  assert.deepEqual([calls.status(), world.awake.size], [{ available: true, enabled: false, calls: [] }, 0]);
});

test('a call that began while detection was off appears once it is on', async () => {
  const { calls, world, seconds, change, senderPage } = setup({ wishes: { calls: { detect: { enabled: false } } } });
  calls.handleServiceMedia(CHAT, senderPage, { k: 'pc', connected: 1, sending: 1 });
  await seconds(10);
  // Capturing is noted even while detection is off, but it makes no call.
  assert.deepEqual([calls.capturing(), calls.inCall(CHAT)], [true, false]);
  world.settings = DEFAULT_SETTINGS;
  change();
  await seconds(3);
  // The page sends no new message after the switch: what it reported earlier is enough.
  assert.equal(calls.inCall(CHAT), true);
});

test('somebody who only listens to a meeting keeps its page awake, until they leave', async () => {
  const { calls, world, seconds, senderPage } = setup();
  const seen: unknown[] = [];
  for (const connected of [1, 0]) {
    // Connected without sending: the page is kept awake and counts as capturing, yet nobody is in
    // a call. The second round, with 0 connected, must undo both.
    calls.handleServiceMedia(CHAT, senderPage, { k: 'pc', connected, sending: 0 });
    await seconds(10);
    seen.push([world.awake.size, calls.capturing(), calls.inCall(CHAT)]);
  }
  assert.deepEqual(seen, [
    [1, true, false],
    [0, false, false],
  ]);
});

test('a call ends with its page, also when the next one cannot be loaded', async () => {
  const { calls, world, page, timers, seconds, senderPage } = setup();
  calls.handleServiceMedia(CHAT, senderPage, { k: 'pc', connected: 1, sending: 1 });
  await seconds(5);
  // A frame inside the page that fails to load says nothing about the page, so the call goes on.
  page.emit('onLoadFailed', { isMainFrame: false });
  await seconds(5);
  assert.equal(calls.inCall(CHAT), true);
  // A failure of the main frame means the old page is gone, although no new one was committed.
  page.emit('onLoadFailed', { isMainFrame: true });
  await seconds(40);
  assert.deepEqual([calls.capturing(), calls.inCall(CHAT), world.awake.size, timers.pending()], [false, false, 0, 0]);
});
