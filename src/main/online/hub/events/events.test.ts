/*
 * Runs the way from a page's notification to the frame for the hub, with the real intake and
 * outbox joined and everything around them replaced. `notify` plays the page, `frames` collects
 * what the link took, and `evidence` what the send guard was told. Time moves only when a test
 * advances the manual timers or shifts the wall clock, so pace and age can be checked to the
 * millisecond.
 */
import { expect, test } from 'vitest';
import { createManualTimers } from '../../../../testing/fixtures/manual-timers';
import { testService } from '../../../../testing/fixtures/test-views';
import { nullLogger } from '../../../base/logging/logger';
import { type EventFrame, EventOutbox } from './event-outbox';
import { createIncomingMessages, type IncomingMessagesDeps } from './incoming-messages';

const START = Date.parse('2026-03-01T10:00:00Z');
/**
 * An hour apart, so that a time taken from the wrong clock shows in the expected values.
 */
const HUB_AHEAD_MS = 3_600_000;
const shop = testService('whatsapp-000001', { type: 'whatsapp', name: 'Shop', ai: { read: true, send: false } });

function setup(more: Partial<IncomingMessagesDeps> = {}) {
  const timers = createManualTimers();
  // `wallShiftMs` moves the time of day alone, while advancing the timers moves both clocks. That
  // lets a test age an event by one clock only.
  const world = { wallShiftMs: 0, services: [shop] };
  const now = () => START + timers.monotonicMs() + world.wallShiftMs;
  const frames: EventFrame[] = [];
  const evidence: string[] = [];
  const outbox = new EventOutbox({
    now,
    timers,
    clock: { monoToHub: (monoMs) => START + HUB_AHEAD_MS + monoMs },
    // `push` answers the new length, which is above 0, so this link takes every frame.
    send: (frame) => frames.push(frame) > 0,
    log: nullLogger,
    maxAgeMs: 600_000,
  });
  const incoming = createIncomingMessages({
    outbox,
    registry: { list: () => world.services },
    mayForward: () => true,
    aiBlockedFor: () => false,
    eventsAllowed: () => true,
    observeIncoming: (_id, chat) => void evidence.push(chat),
    now,
    log: nullLogger,
    ...more,
  });
  const notify = (body: string, { title = 'Ratna', at = now() } = {}) =>
    incoming.onNotification({ serviceId: shop.id, serviceType: shop.type, title, body, at });
  const previews = () => frames.map(({ data }) => data.preview);
  return { timers, world, outbox, incoming, frames, evidence, notify, previews };
}

test("an event waits for a link, carries the hub's time, and goes again until it is acknowledged", () => {
  const { timers, outbox, frames, notify } = setup();
  notify('one\r\n\u202Etwo', { at: START - 5_000 });
  // Both values are unusable: the blank title gives way to the name of the service, and a time
  // more than an hour away gives way to now, hence 11:00:00 on the hub's clock below.
  notify('from a wrong clock', { title: ' ', at: 0 });
  timers.advance(30_000);
  // A link on which events are not enabled must not get any.
  outbox.connected(1, false, 60);
  expect(frames).toEqual([]);
  outbox.connected(2, true, 60);
  expect(frames).toMatchObject([
    { occurred_at: '2026-03-01T10:59:55.000Z', data: { chat: 'Ratna', preview: 'one\ntwo' } },
    { occurred_at: '2026-03-01T11:00:00.000Z', data: { chat: 'Shop' } },
  ]);
  // The first 48 bits of a version 7 UUID are milliseconds since 1970, here the eight and four hex
  // digits before the version. They come from the local clock, not from the hub's.
  const [, high, low] = frames[0]!.event_id.match(/^(\w{8})-(\w{4})-7\w{3}-[89ab]\w{3}-\w{12}$/)!;
  expect(Number.parseInt(`${high}${low}`, 16)).toBe(START);

  // Even `rate_limited` ends an event, so the third link gets just the second one again, with the
  // same id.
  outbox.ack(frames[0]!.event_id, 'rate_limited');
  outbox.disconnected();
  outbox.connected(3, true, 60);
  expect(frames.slice(2)).toEqual([frames[1]]);
});

test("stays under the hub's pace, also across links", () => {
  const { timers, outbox, frames, notify, previews } = setup();
  outbox.connected(1, true, 2);
  for (const body of ['a', 'b', 'c']) notify(body);
  // Acknowledging empties the queue of 'a' and 'b' but must not make room in the pace; neither
  // must the new link after it.
  for (const { event_id } of frames) outbox.ack(event_id, 'accepted');
  outbox.connected(2, true, 2);
  timers.advance(59_999);
  expect(previews()).toEqual(['a', 'b']);
  // Brings the time to 60,099 ms, past the 60,010 at which the outbox tries again.
  timers.advance(100);
  expect(previews()).toEqual(['a', 'b', 'c']);
});

test('forgets the oldest of too many, the old by either clock, and those that may no longer be read', () => {
  const { timers, world, outbox, incoming, notify, previews } = setup();
  notify('before the sleep');
  // Eleven minutes pass on the wall clock and none on the monotonic one, against a limit of ten.
  world.wallShiftMs = 660_000;
  expect(outbox.prune()).toBe(1);
  notify('before the clock was set back');
  // Now the wall clock makes the event look younger than new, and only the 660,000 ms of the
  // monotonic clock can expire it.
  world.wallShiftMs = -660_000;
  timers.advance(660_000);
  expect(outbox.prune()).toBe(1);

  // Makes 501 events, so '0' is dropped. At a pace of 1 only '1' is sent, and it still counts in
  // the size as it has not been acknowledged.
  for (let count = 0; count <= 500; count++) notify(String(count));
  outbox.connected(1, true, 1);
  expect([outbox.size(), previews()]).toEqual([500, ['1']]);
  // Being allowed to send does not make up for reading: the waiting events go.
  world.services = [{ ...shop, ai: { read: false, send: true } }];
  incoming.retainReadable();
  expect(outbox.size()).toBe(0);
});

// Each row takes away one condition and leaves the others fulfilled, so each must be enough by
// itself to keep the message from the outbox.
test.each<[string, Partial<IncomingMessagesDeps>]>([
  ['forwarding is off', { mayForward: () => false }],
  ['the service is locked', { aiBlockedFor: () => true }],
  ['a kill rule holds', { eventsAllowed: () => false }],
  ['reading is not allowed', { registry: { list: () => [{ ...shop, ai: { read: false, send: true } }] } }],
])('only the send guard hears of a message when %s', (_name, more) => {
  const { outbox, evidence, notify } = setup(more);
  notify('hello');
  expect([outbox.size(), evidence]).toEqual([0, ['Ratna']]);
});
