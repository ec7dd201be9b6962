/*
 * Runs the queue against an engine whose answers each test sets, on timers moved by hand. The
 * tests follow one message through resending, holding, discarding and the last attempt. They share
 * one message id, so sending it again takes up the entry that is still in the queue.
 */
import { expect, test } from 'vitest';
import type { HvChatFailure } from '../../../../shared/chat/chat-result';
import { createManualTimers } from '../../../../testing/fixtures/manual-timers';
import { createPendingQueue, type SendResult } from './pending-queue';

const [chat, message] = ['c'.repeat(32), 'a'.repeat(32)];
const input = { conversation_id: chat, client_msg_id: message, text: 'Halo' };
const failure = (error: string, detail?: string): HvChatFailure => ({ ok: false, error, ...(detail && { detail }) });
const timeout = failure('busy', 'timeout');
const stored: SendResult = { ok: true, value: { client_msg_id: message } };

function setup(answer: SendResult) {
  const timers = createManualTimers();
  // The queue reads both fields at the moment of each call, so a test can change them between
  // steps.
  const world = { answer: async () => answer as SendResult, hasServerProblem: false };
  const sentAt: number[] = [];
  const deleted: string[] = [];
  const queue = createPendingQueue({
    send() {
      sentAt.push(timers.monotonicMs());
      return world.answer();
    },
    deleteLocal: (_, id) => deleted.push(id),
    serverProblem: () => world.hasServerProblem,
    changed: () => {},
    timers,
    now: timers.monotonicMs,
  });
  const item = () => queue.list(chat)[0];
  return { queue, timers, world, sentAt, deleted, item };
}

test('what may have gone out is sent again, ever later, until it is given up', async () => {
  const { queue, timers, sentAt, item } = setup(timeout);
  expect(await queue.send(input)).toEqual({ ...timeout, pending: 'uncertain' });
  await timers.advanceAsync(300_000);
  // The waits are 5, 10, 20, 40, 60 and 60 seconds; the fifth would be 80 but is capped. The
  // seventh timeout, at 195 seconds, finds all six resends used and ends in a failure.
  expect(sentAt).toEqual([0, 5_000, 15_000, 35_000, 75_000, 135_000, 195_000]);
  expect(item()).toMatchObject({ state: 'failed', failure: 'busy', maybe_stored: true });
});

test('only a send that never reached the engine fails at once', async () => {
  const { queue, timers, world, item } = setup(failure('unavailable'));
  expect(await queue.send(input)).toMatchObject({ pending: 'failed' });
  // An interrupted call may have reached the engine, and from here on the entry remembers that.
  world.answer = async () => failure('unavailable', 'interrupted');
  expect(await queue.send(input)).toMatchObject({ pending: 'uncertain' });
  // The same plain refusal that failed at first now leaves the send uncertain, because the earlier
  // call may have been stored.
  world.answer = async () => failure('unavailable');
  await timers.advanceAsync(5_000);
  expect(item()?.state).toBe('uncertain');
  world.answer = async () => stored;
  queue.engineReady();
  // The next timed resend is still ten seconds away; advancing by zero lets the answer to the
  // resend from engineReady arrive.
  await timers.advanceAsync(0);
  expect(queue.size()).toBe(0);
});

test('a message that the engine reports meanwhile counts as sent', async () => {
  const { queue, world } = setup(timeout);
  let answerNow = (_result: SendResult) => {};
  world.answer = () => new Promise((resolve) => (answerNow = resolve));
  const sending = queue.send(input);
  // The report comes while the call is running, so the entry is only marked; the timeout that
  // follows is then turned into a success.
  queue.stored(chat, message);
  answerNow(timeout);
  expect(await sending).toEqual(stored);
  expect(queue.size()).toBe(0);
});

test('a send waits for a server that has trouble with its conversation, an hour at most', async () => {
  const { queue, timers, world, item } = setup(failure('conversation_broken'));
  expect(await queue.send(input)).toMatchObject({ pending: 'failed' });
  world.hasServerProblem = true;
  expect(await queue.send(input)).toMatchObject({ pending: 'held' });
  // The hour ends the hold, and the failure reads conversation_blocked although the engine had
  // answered conversation_broken.
  await timers.advanceAsync(3_600_000);
  expect(item()).toMatchObject({ state: 'failed', failure: 'conversation_blocked' });

  // Sending the failed message again puts the same entry back on hold.
  await queue.send(input);
  queue.conversationLeft(chat);
  expect(item()).toMatchObject({ state: 'failed', failure: 'left' });
  await queue.send(input);
  world.answer = async () => stored;
  // The held message goes out as soon as the conversation is active, and success empties the
  // queue.
  queue.conversationActive(chat);
  await timers.advanceAsync(0);
  expect(queue.counts()).toEqual({ confirming: 0, held: 0, failed: 0 });
});

test('only what is settled can be discarded; what may have gone out is remembered', async () => {
  const { queue, timers, deleted } = setup(timeout);
  await queue.send(input);
  // While resends are still planned the outcome is open, so discarding is refused.
  expect(queue.discard(chat, message)).toEqual(failure('busy', 'unconfirmed'));
  await timers.advanceAsync(300_000);
  expect(queue.discard(chat, message)).toEqual({ ok: true, value: null });
  // The message may have been stored, so its local copy is deleted and a late report is
  // recognised. The same id in another conversation is not.
  expect([deleted, queue.stored(chat, message), queue.stored('d'.repeat(32), message)]).toEqual([
    [message],
    'discarded',
    null,
  ]);
});

test('the last attempt before the end is short, and tells what is left', async () => {
  const { queue, timers, world } = setup(timeout);
  await queue.send(input);
  // This answer never comes, so only the limit of 800 milliseconds can end the wait; the message
  // still counts as left.
  world.answer = () => new Promise(() => {});
  const left = queue.finalAttempt(800);
  await timers.advanceAsync(800);
  expect(await left).toBe(1);
});
