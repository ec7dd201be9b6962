// Chat sessions with real engines on the real relay and account API, driven by the requests of the page.
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { startSessionWorld } from '../../../testing/chat/chat-sessions';
import { until } from '../../../testing/desk/private-desktop';

let world: Awaited<ReturnType<typeof startSessionWorld>>;
vi.setConfig({ testTimeout: 120_000 });
beforeEach(async () => {
  world = await startSessionWorld();
});
afterEach(async () => {
  expect(await world.stop()).toEqual([]);
});

test('two accounts join the beta, take names, find each other and chat', async () => {
  const budi = await world.enrol('Budi');
  const sari = await world.enrol('Sari');
  await sari.expectOk(sari.requests['hvchat:claimUsername']('sari_w'));
  const found = await budi.expectOk(budi.requests['hvchat:lookupUser']('@sari_w'));
  expect(found?.display_name).toBe('Sari');

  const { conversation_id } = await budi.expectOk(
    budi.requests['hvchat:createConversation']({ kind: 'direct', accounts: [found!.account_id] }),
  );
  await budi.expectOk(budi.requests['hvchat:sendMessage']({ conversation_id, text: 'Halo Sari' }));
  await until(() => sari.notices.length > 0, 'a notification');
  expect(sari.notices[0]).toMatchObject({ title: 'Budi', body: 'Halo Sari', privateTitle: 'HV Chat' });
  expect(await sari.texts(conversation_id)).toEqual(['Halo Sari']);
  expect(sari.session.badgeCount()).toBe(1);
});
