// What a chat session adds to its engine, while messages come in that were sent before it started.
import { addChatComputer } from '../chat/chat-sessions';
import { startTestChat } from '../chat/test-chat';
import { until } from '../desk/private-desktop';
import { type Figure, median } from './figure';

const MESSAGES = 1_000;
const TURNS = 3;

/** From the first to the last. */
async function timeArrival(count: () => number) {
  await until(() => count() > 0, 'the first message', 120_000);
  const startedAt = performance.now();
  await until(() => count() >= MESSAGES, 'all messages', 120_000);
  return performance.now() - startedAt;
}

export async function measure(): Promise<Figure[]> {
  const chat = await startTestChat({ isDirect: true });
  const accountId = chat.rig.server.accounts.create({ email: 'sari@example.org', name: 'Sari' }).id;
  const sari = await addChatComputer(chat.rig, { accountId });
  const pushedAt: number[] = [];
  sari.session.onChange(() => pushedAt.push(performance.now()));
  try {
    const sariId = await sari.enrol('Sari');
    const [ayu, budi] = await Promise.all([chat.enrol('Ayu'), chat.enrol('Budi')]);
    const [ours, engines]: [number[], number[]] = [[], []];
    for (let turn = 0; turn < TURNS; turn++) {
      const conversation_id = await ayu.create('group', [{ id: sariId }, budi]);
      await budi.catchUp();
      await until(async () => (await sari.requests['hvchat:readConversation'](conversation_id)).ok, 'the group');
      await Promise.all([sari.session.stop(), budi.stop()]);
      for (let count = 0; count < MESSAGES; count++) await ayu.send(conversation_id, `message ${count}`);

      const turns = [
        async () => {
          budi.heard.length = 0;
          await budi.start();
          const texts = () => budi.events('event.message').filter(({ message }) => message.kind === 'text');
          engines.push(await timeArrival(() => texts().length));
        },
        async () => {
          sari.events.length = 0;
          sari.session.start();
          const texts = () => sari.events.filter((event) => event.type === 'message' && event.message.kind === 'text');
          ours.push(await timeArrival(() => texts().length));
        },
      ];
      for (const measureOne of turn % 2 ? turns.reverse() : turns) await measureOne();
    }
    const gaps = pushedAt.slice(1).map((at, index) => at - pushedAt[index]!);
    return [
      {
        name: '1,000 waiting messages',
        unit: 'ms',
        ours: median(ours),
        browsers: median(engines),
        besideName: 'engine',
        aim: 'at most 1.25 times',
      },
      { name: 'shortest time between two pushes', unit: 'ms', ours: Math.min(...gaps), aim: 'at least 100 ms' },
    ];
  } finally {
    await sari.stop();
    await chat.stop();
  }
}
