// The process ends at every single step of adding, removing and signing out: at each request, each answer and each
// change of a file. No login may be left at the server that this computer has forgotten.
import { expect, test, vi } from 'vitest';
import { MINUTE_MS } from '../../../local-server/frame/clock';
import { startTestChatLogins, type TestChatLogins } from '../../../testing/fixtures/test-chat-logins';

const steps = vi.hoisted(() => ({ take: () => {} }));
vi.mock('node:fs', async (importOriginal) => {
  const fs = await importOriginal<typeof import('node:fs')>();
  /** Before and after, but only for the files in question. */
  const watched =
    <Args extends unknown[], Answer>(change: (...args: Args) => Answer) =>
    (...args: Args) => {
      if (!/account.chat./.test(String(args[0]))) return change(...args);
      steps.take();
      const answer = change(...args);
      steps.take();
      return answer;
    };
  return { ...fs, renameSync: watched(fs.renameSync), rmSync: watched(fs.rmSync) };
});

const roads: Array<[string, (world: TestChatLogins) => unknown]> = [
  ['adding', (world) => world.add('new')],
  ['removing', (world) => world.logins.remove(world.logins.list()[0]!.slot)],
  ['signing out', (world) => world.own.account.logout({ clearLocalData: false })],
];

test.each(roads)('killed at any step of %s, it forgets no login', { timeout: 300_000 }, async (_, act) => {
  for (let killedAt = 1, wasKilled = true; wasKilled; killedAt++) {
    const world = await startTestChatLogins();
    await world.add('budi');
    let taken = 0;
    wasKilled = false;
    steps.take = () => {
      if (++taken !== killedAt) return;
      wasKilled = true;
      steps.take = () => {};
      world.kill();
    };
    world.facts.fetch = async (...request) => {
      steps.take();
      const response = await world.fetch(...request);
      steps.take();
      return response;
    };
    void Promise.resolve(act(world)).catch(() => {});
    await world.pass(8_000);
    steps.take = () => {};
    world.facts.fetch = world.fetch;

    await world.restart({ isCrash: true });
    if (!world.own.account.signedInAs()) await world.own.signIn();
    await world.wake();
    world.rig.server.clock.shift(2 * MINUTE_MS); // the server gives up what nobody has claimed
    const known = world.logins.list().filter(({ login }) => login !== 'ended');
    const accountsOf = (list: ReadonlyArray<{ accountId: string }>) => list.map(({ accountId }) => accountId).sort();
    await vi.waitFor(() => expect(accountsOf(world.held()), `killed at step ${killedAt}`).toEqual(accountsOf(known)));
    await world.logins.stop();
  }
});
