// Engines that are killed at random while somebody writes: each message arrives, and none twice.
import { randomBytes } from 'node:crypto';
import { setTimeout as pause } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { startSessionWorld } from '../../../testing/chat/chat-sessions';
import { watchEngines } from '../../../testing/chat/watch-engines';
import { until } from '../../../testing/desk/private-desktop';

const MESSAGES = 300;
const KILLS = 40;

test('300 messages arrive once through 40 kills', async () => {
  const world = await startSessionWorld();
  const { engines, engineFactory } = watchEngines();
  const budi = await world.enrol('Budi', { engineFactory, more: { random: () => 0 } });
  const sari = await world.enrol('Sari');
  const conversation_id = await world.converse(budi, sari.id);
  let kills = 0;
  let isWriting = true;

  async function killNowAndThen() {
    while (isWriting && kills < KILLS) {
      await until(() => !isWriting || ['ready', 'disabled'].includes(budi.session.state().phase), 'an engine');
      if (budi.session.state().phase === 'disabled') await budi.requests['hvchat:retryStart'](); // as the user would
      await pause(Math.random() * 400);
      engines.at(-1)!.kill();
      kills++;
    }
  }
  const killing = killNowAndThen();
  for (let count = 0; count < MESSAGES || kills < KILLS; count++) {
    const input = { conversation_id, text: String(count), client_msg_id: randomBytes(16).toString('hex') };
    // What never reached an engine is the user's to repeat.
    await until(async () => {
      const answer = await budi.requests['hvchat:sendMessage'](input);
      if (!answer.ok && answer.pending === 'failed') await pause(100);
      return answer.ok || answer.pending !== 'failed';
    }, 'an engine that takes it');
  }
  isWriting = false;
  await killing;
  await until(() => ['ready', 'disabled'].includes(budi.session.state().phase), 'the last engine');
  await budi.requests['hvchat:retryStart']();
  await until(() => budi.session.state().unsent.confirming === 0, 'the last confirmation', 120_000);

  const read = async () => {
    const texts: string[] = [];
    for (let before_seq: number | undefined; ; ) {
      const page = await sari.expectOk(
        sari.requests['hvchat:readMessages']({ conversation_id, limit: 200, ...(before_seq && { before_seq }) }),
      );
      texts.unshift(...page.messages.flatMap(({ text }) => text ?? []));
      if (!page.has_more) return texts;
      before_seq = page.messages[0]!.seq!;
    }
  };
  await until(async () => new Set(await read()).size >= MESSAGES, 'all messages', 120_000);
  const texts = await read();
  expect(texts.toSorted((one, other) => Number(one) - Number(other))).toEqual(
    Array.from({ length: texts.length }, (_, index) => String(index)),
  );
  console.log(`${texts.length} messages, ${kills} kills`);
  expect(await world.stop()).toEqual([]);
});
