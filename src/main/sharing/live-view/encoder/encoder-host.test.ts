/*
 * Drives the encoder host and its capture tickets on a memory host with manual timers, so that
 * minutes pass without waiting. Each test builds its own set through `setup`, which opens the
 * window by acquiring one session, then plays the encoder page by sending reports in its name.
 * What the host passes on gathers in `heard`, and what it sends to the page in `drive.received`.
 * The tests cover the queue before readiness, the idle close, the loss of the page, and the
 * permission and capture questions.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import type { PermissionQuestion } from '../../../../host/api';
import { createManualTimers } from '../../../../testing/fixtures/manual-timers';
import { createMemoryHost } from '../../../../testing/memory-host/memory-host';
import { nullLogger } from '../../../base/logging/logger';
import { createCaptureTickets } from './capture-tickets';
import { createEncoderHost } from './encoder-host';

const [sid, other] = [crypto.randomUUID(), crypto.randomUUID()];

async function setup() {
  const host = createMemoryHost();
  const timers = createManualTimers();
  // Tickets and timers run on one clock, so advancing the timers also ages a ticket.
  const tickets = createCaptureTickets({ now: timers.monotonicMs });
  const service = host.createView({ partition: 'service' }).page;
  await service.load('https://chat.example/');
  const heard: unknown[] = [];
  const encoder = createEncoderHost({
    host,
    timers,
    pagesDir: '/nowhere',
    log: nullLogger,
    hasValidTicket: tickets.hasValid,
    // Answers null without a valid ticket, and otherwise the service's page; either way the ticket
    // is gone afterwards.
    grantCapture: () => tickets.take() && service,
    onMessage: (...[channel]) => void heard.push(channel),
    onGone: () => heard.push('gone'),
  });
  encoder.acquire(sid);
  await timers.advanceAsync(0);
  // The service lives in a view, so the only window is the one that `acquire` opened.
  const page = host.app.windows()[0]!.page!;
  const drive = host.drive.page(page);
  const report = (name: string, payload: object) => drive.message(`hv:liveViewEnc:${name}`, payload);
  return { host, timers, tickets, service, encoder, page, drive, heard, report };
}

test('orders wait for the page, and only reports about its own sessions pass', async () => {
  const { encoder, drive, heard, report } = await setup();
  // Only the first and the third order are kept: `other` was never acquired, so its pause is
  // dropped, while an end passes for any session.
  encoder.send('liveViewEnc:pause', { sid, paused: true });
  encoder.send('liveViewEnc:pause', { sid: other, paused: true });
  encoder.send('liveViewEnc:end', { sid: other, reason: 'error' });
  assert.equal(drive.received.length, 0);
  // The first valid caps report marks the page as ready and empties the queue in its order.
  report('caps', { codecs: [] });
  assert.deepEqual(
    drive.received.map(({ name }) => name),
    ['hv:liveViewEnc:pause', 'hv:liveViewEnc:end'],
  );

  // Refused for its session, which is not acquired; the next one has the right session but a key
  // too many. The error passes because its sid is null and so names no session.
  report('dc', { sid: other, channel: 'input', data: '' });
  report('dc', { sid, channel: 'input', data: '', extra: 1 });
  report('error', { sid: null, code: 'webrtc_unavailable' });
  assert.deepEqual(heard, ['liveViewEnc:caps', 'liveViewEnc:error']);
});

test('the window closes a minute after the last session', async () => {
  const { encoder, timers, page, heard, report } = await setup();
  // Without this report the ready timeout would take the page after 15 seconds, long before the
  // idle close.
  report('caps', { codecs: [] });
  encoder.release(sid);
  // One second short of the close. The new session cancels the timer, so the following 60 seconds
  // pass with the window open.
  timers.advance(59_000);
  encoder.acquire(other);
  timers.advance(60_000);
  assert.equal(page.isDestroyed, false);
  encoder.release(other);
  timers.advance(60_000);
  assert.equal(page.isDestroyed, true);
  // An idle close is not a loss, so no session is told of one.
  assert.ok(!heard.includes('gone'));
});

for (const loss of ['crash', 'silence', 'close'] as const) {
  test(`a page that is lost by ${loss} takes its sessions along, once`, async () => {
    const { host, timers, page, drive, heard } = await setup();
    if (loss === 'crash') drive.crash();
    if (loss === 'close') page.close();
    // For silence this is the ready timeout itself. For the other two it shows that the timer was
    // cancelled and reports no second loss.
    timers.advance(15_000);
    assert.deepEqual([heard, host.app.windows()], [['gone'], []]);
  });
}

test('a ticket grants one capture, to the encoder page alone, within five seconds', async () => {
  const { host, timers, tickets, service, page } = await setup();
  const session = host.drive.session(page.session);
  const mayCapture = (change: Partial<PermissionQuestion> = {}) =>
    session.askPermission({
      page,
      permission: 'media',
      mediaKinds: [],
      requestingUrl: page.url,
      isMainFrame: true,
      ...change,
    });
  const capture = (frame = page.mainFrame) => session.askCapture({ page, frame, url: page.url });

  assert.equal(await mayCapture(), false);
  tickets.issue(sid, 'service');
  // Names another session, so the ticket just issued stays.
  tickets.revoke(other);
  for (const change of [{ isMainFrame: false }, { mediaKinds: ['video'] as const }, { page: service }])
    assert.equal(await mayCapture(change), false);
  // Asking for permission only looks at the ticket; the capture below still finds it.
  assert.equal(await mayCapture(), true);
  // The wrong frame is refused before the ticket is taken, which is why the next capture succeeds.
  // The third finds it used up.
  assert.equal(await capture(service.mainFrame), null);
  assert.equal((await capture())?.video, service.mainFrame);
  assert.equal(await capture(), null);

  tickets.issue(sid, 'service');
  // One millisecond past the ticket's life.
  timers.advance(5_001);
  assert.equal(await capture(), null);
  assert.equal((await session.request({ url: 'https://site.example/' })).isCancelled, true);
});
