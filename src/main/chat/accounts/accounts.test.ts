// Several accounts in one window, with real engines on the real relay and account API.
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { startChatAccounts } from '../../../testing/chat/chat-accounts';
import { until } from '../../../testing/desk/private-desktop';

let world: Awaited<ReturnType<typeof startChatAccounts>>;
vi.setConfig({ testTimeout: 120_000 });
beforeEach(async () => {
  world = await startChatAccounts();
});
afterEach(async () => {
  expect(await world.stop()).toEqual([]);
});

test('two accounts write to each other in one window, also after a restart, and one can go without the other', async () => {
  const { expectOk, desk, notices } = world;
  const primary = (await until(async () => (await world.accounts()).accounts[0], 'the account')).slot;
  await world.enrol(primary, 'Budi');
  await until(async () => (await world.accounts()).canAdd, 'room for another account');
  const extra = await world.add('Sari');
  const sariId = await world.enrol(extra, 'Sari');
  await until(async () => (await world.accounts()).accounts[1]?.label === 'Sari', 'the name');
  expect((await world.accounts()).accounts).toMatchObject([
    { slot: primary, role: 'primary', label: 'Budi', monogram: 'B', hue: 0 },
    { slot: extra, role: 'extra', login: 'active', emailHint: 's•••@example.org', hue: 1 },
  ]);

  const kind = 'direct' as const;
  const { conversation_id } = await expectOk(
    world.manager['hvchat:createConversation'](primary, { kind, accounts: [sariId] }),
  );
  const write = (text: string) => expectOk(world.manager['hvchat:sendMessage'](primary, { conversation_id, text }));
  await write('Halo');
  await until(() => notices.length > 0, 'a notification');
  expect(notices[0]).toMatchObject({ title: expect.stringContaining('Sari'), tag: expect.stringContaining(extra) });
  expect(world.manager.badgeCount()).toBe(1);

  await expectOk(world.manager['hvchat:setAccountPrefs'](extra, { notify: false, label: 'Work' }));
  await world.restart();
  await Promise.all([world.phase(primary, 'ready'), world.phase(extra, 'ready')]);
  expect((await world.accounts()).accounts[1]).toMatchObject({ label: 'Work', notify: false });
  let badge = 0;
  world.manager.onCount(() => {
    badge = world.manager.badgeCount();
  });
  world.setLocked(true);
  await write('Lagi');
  await until(() => badge === 2, 'the second message on the badge');
  expect(notices).toHaveLength(1);
  world.setLocked(false);

  desk.pin = '1234';
  const remove = (pin: string | null) => world.manager['hvchat:removeAccount'](extra, { deleteLocalData: true, pin });
  expect([await remove(null), await remove('9')]).toMatchObject([{ detail: 'pin_required' }, { detail: 'pin_wrong' }]);
  expect(await world.manager['hvchat:removeAccount'](primary, { deleteLocalData: false, pin: null })).toMatchObject({
    detail: 'primary_account',
  });
  const told: string[] = [];
  world.manager.onChange(({ slot }) => told.push(slot));
  expect(await remove('1234')).toEqual({ ok: true, value: null });
  expect(told).not.toContain(extra); // no new chat of it begins while its login and its folder go
  expect([(await world.accounts()).accounts.length, world.manager.badgeCount()]).toEqual([1, 0]);
  expect(readdirSync(join(world.userData, 'hvchat')).filter((name) => name.length === 43)).toHaveLength(1);
  expect(world.rig.server.logins.listUnder(world.rig.server.logins.list(world.rig.account().id)[0]!.id)).toEqual([]);
  expect(await world.manager['hvchat:readConversations'](extra)).toEqual({ ok: false, error: 'unavailable' });
  expect(world.logged.filter((line) => line.includes(extra) || line.includes(primary))).toEqual([]);
});

test('a wipe leaves nothing of any account, and the former owner does not come back with the next file', async () => {
  const { server } = world.rig;
  const primary = (await until(async () => (await world.accounts()).accounts[0], 'the account')).slot;
  await world.expectOk(world.manager['hvchat:joinBeta'](primary));
  await until(async () => (await world.accounts()).canAdd, 'room for another account');
  await world.add('Sari');
  await world.signOut();
  await world.manager.clearLocalData();
  expect(readdirSync(join(world.userData, 'account/chat'))).toEqual([]);
  expect(world.manager.hasLocalData()).toBe(false);
  expect(
    server.accounts
      .list()
      .flatMap(({ id }) => server.logins.listAll(id))
      .filter((login) => login.parentId),
  ).toEqual([]);
});
