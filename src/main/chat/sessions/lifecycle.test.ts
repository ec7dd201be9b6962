// What becomes of unconfirmed sends when a chat stops, pauses, rests or is wiped.
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type ChatComputer, type ChatComputerOptions, startSessionWorld } from '../../../testing/chat/chat-sessions';
import { watchEngines } from '../../../testing/chat/watch-engines';
import { until } from '../../../testing/desk/private-desktop';

let world: Awaited<ReturnType<typeof startSessionWorld>>;
vi.setConfig({ testTimeout: 120_000 });
beforeEach(async () => {
  world = await startSessionWorld();
});
afterEach(async () => {
  expect(await world.stop()).toEqual([]);
});

const folderOf = ({ userData }: ChatComputer) => join(userData, 'hvchat', readdirSync(join(userData, 'hvchat'))[0]!);
function unsentCount(computer: ChatComputer) {
  const file = join(folderOf(computer), 'unsent.count');
  return existsSync(file) ? readFileSync(file, 'utf8') : null;
}

/** One send whose engine died before it answered, and no new engine for now. */
async function withUncertainSend(more: ChatComputerOptions['more'] = {}) {
  const { control, engineFactory } = watchEngines();
  const budi = await world.enrol('Budi', { engineFactory, more });
  const sari = await world.enrol('Sari');
  const conversation_id = await world.converse(budi, sari.id);
  let countedMeanwhile: string | null = null;
  control.beforeCall = (engine, method) => {
    if (method !== 'messages.send' || control.isBroken) return;
    countedMeanwhile = unsentCount(budi); // all may be killed just then
    control.isBroken = true;
    engine.kill();
  };
  const answer = await budi.requests['hvchat:sendMessage']({ conversation_id, text: 'Sekali' });
  expect([answer, countedMeanwhile]).toEqual([expect.objectContaining({ pending: 'uncertain' }), '1']);
  return { budi, sari, conversation_id, control };
}

test('a pause for an update keeps them; the next start sends them, once', async () => {
  const { budi, sari, conversation_id, control } = await withUncertainSend();
  await budi.session.stop({ pause: true });
  await budi.session.stop({ pause: true });
  expect([unsentCount(budi), budi.session.state().unsent.confirming]).toEqual(['1', 1]);
  control.isBroken = false;
  control.beforeCall = () => {};
  budi.session.start();
  await budi.phase('ready');
  await until(() => budi.session.state().unsent.confirming === 0, 'the confirmation');
  await until(async () => (await sari.texts(conversation_id)).length > 0, 'the message');
  expect([await sari.texts(conversation_id), unsentCount(budi)]).toEqual([['Sekali'], null]);
});

test('a sign-out forgets them, an account that only rests does not', async () => {
  const facts = { rests: true };
  const { budi, control } = await withUncertainSend({ primary: false, suspended: () => facts.rests });
  const signIn = async (isIn: boolean) => {
    budi.desk.signedInId = isIn ? budi.accountId : null;
    budi.tellAccount();
    await budi.phase(isIn ? 'ready' : 'off');
  };
  await signIn(false);
  expect(unsentCount(budi)).toBe('1');
  control.isBroken = false;
  control.beforeCall = () => {};
  await signIn(true);
  expect(budi.session.state().lostSends).toBe(1);
  facts.rests = false;
  await signIn(false);
  expect([unsentCount(budi), budi.session.state().lostSends]).toEqual([null, 0]);
});

test('a chat that is put away together with its sign-out still counts them', async () => {
  const { budi } = await withUncertainSend({ primary: false });
  budi.desk.signedInId = null;
  budi.tellAccount();
  await budi.session.dispose({ keepQueue: true });
  expect(unsentCount(budi)).toBe('1');
});

test('a stop does not wait for other accounts to come up, and a wipe lets nothing come back', async () => {
  const budi = await world.enrol('Budi');
  await budi.session.stop();
  let waiting = 0;
  const startGate = {
    acquire: ({ signal }: { signal: AbortSignal }) =>
      new Promise<() => void>((resolve) => {
        waiting++;
        signal.addEventListener('abort', () => resolve(() => {}));
      }),
  };
  const next = await world.add({ accountId: budi.accountId, userData: budi.userData, more: { startGate } });
  next.session.start();
  await until(() => waiting === 1, 'the gate');
  await next.session.stop();
  expect(next.session.state().phase).toBe('off');

  budi.session.start();
  await budi.phase('ready');
  await budi.session.wipeHold();
  budi.tellAccount();
  await budi.session.restartLogin();
  expect(budi.session.state().phase).toBe('off');
  await budi.session.wipeRelease();
  await budi.phase('ready');
});
