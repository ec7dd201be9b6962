// What the desktop and the page are told, and what they are not told while nobody may read it.
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { startSessionWorld } from '../../../testing/chat/chat-sessions';
import { until } from '../../../testing/desk/private-desktop';

let world: Awaited<ReturnType<typeof startSessionWorld>>;
vi.setConfig({ testTimeout: 120_000 });
// Each test gets a world of its own, so no devices, notices or locks carry over.
beforeEach(async () => {
  world = await startSessionWorld();
});
afterEach(async () => {
  // Whatever `stop` reports makes the test fail, even if its own expectations held.
  expect(await world.stop()).toEqual([]);
});

/**
 * Two accounts with one conversation, begun by Budi. Both must be enrolled before `converse`,
 * which needs Sari's id. `say` sends as Budi and fails the test if the send is not accepted.
 */
async function startTalk() {
  const budi = await world.enrol('Budi');
  const sari = await world.enrol('Sari');
  const conversation_id = await world.converse(budi, sari.id);
  const say = (text: string) => budi.expectOk(budi.requests['hvchat:sendMessage']({ conversation_id, text }));
  return { budi, sari, conversation_id, say };
}

test('a burst gives one summary, and a click opens the conversation once', async () => {
  const { sari, conversation_id, say } = await startTalk();
  await sari.requests['hvchat:readState']();
  await say('1');
  // The first message is sent alone and gets its own notice; these three go out together and share
  // one. Its text counts four because the first is still unread.
  await Promise.all(['2', '3', '4'].map(say));
  await until(() => sari.notices.length === 2, 'the summary');
  expect(sari.notices.map(({ title, body }) => `${title}: ${body}`)).toEqual(['Budi: 1', 'Budi: 4 new messages']);
  // Both notices carry the same tag, which ties the summary to the notice before it.
  expect(new Set(sari.notices.map(({ tag }) => tag)).size).toBe(1);

  // The same notice is clicked twice, yet the list of opened conversations must hold a single
  // entry.
  for (const _ of [1, 2]) sari.notices[1]!.onClick!();
  await until(() => sari.opened.length > 0, 'the conversation');
  expect(sari.opened).toEqual([conversation_id]);

  await sari.requests['hvchat:setViewing'](conversation_id);
  await say('5');
  // Waits until the message has arrived. Without this, the count of notices would be checked too
  // early and prove nothing.
  await until(async () => (await sari.texts(conversation_id)).includes('5'), 'the message');
  expect(sari.notices).toHaveLength(2);
});

test('while locked no text reaches the page, the counts stay right, and the alert of a new device waits', async () => {
  const { sari, conversation_id, say } = await startTalk();
  await sari.requests['hvchat:readState']();
  // A second session for Sari's account, which takes part as a new device.
  const laptop = await world.add({ accountId: sari.accountId });
  laptop.session.start();
  await laptop.phase('needs_enroll');
  const { code } = await laptop.expectOk(laptop.requests['hvchat:linkStartNew']('Laptop'));
  await sari.expectOk(sari.requests['hvchat:linkPreview']({ code }));
  sari.desk.aheadMs += 5_000;

  sari.setLocked(true);
  const { epoch } = sari.session.state();
  // Counted after the lock, so that what the lock itself may have told the page does not matter;
  // from here on nothing may be added.
  const seen = { events: sari.events.length, pushed: sari.pushed.length };
  await sari.expectOk(sari.requests['hvchat:linkApprove']({ code }));
  await laptop.phase('ready');
  await say('Rahasia');
  // The badge must rise even while locked: a count gives away no text.
  await until(() => sari.session.badgeCount() === 1, 'the badge');
  const hidden = await Promise.all([
    sari.requests['hvchat:readMessages']({ conversation_id, limit: 10 }),
    sari.requests['hvchat:readConversations'](),
    sari.requests['hvchat:searchMessages']({ query: 'Rahasia', limit: 10 }),
    sari.requests['hvchat:readPending'](conversation_id),
    sari.requests['hvchat:readDevices'](),
  ]);
  // The set folds equal answers together, so all five reads must give exactly this refusal, with
  // no further detail in it.
  expect(new Set(hidden.map((answer) => JSON.stringify(answer)))).toEqual(
    new Set(['{"ok":false,"error":"unavailable"}']),
  );
  expect({ events: sari.events.length, pushed: sari.pushed.length }).toEqual(seen);

  sari.setLocked(false);
  // One unlock raises the epoch by one, and the state pushed with it already has the message that
  // came in the meantime.
  expect(sari.pushed.at(-1)).toMatchObject({ epoch: epoch + 1, unread: 1 });
  // The alert of the laptop, approved while locked, was held back and not lost.
  expect(sari.events.at(-1)).toMatchObject({ type: 'devices', added: { label: 'Laptop' } });
  expect(await sari.texts(conversation_id)).toEqual(['Rahasia']);
});
