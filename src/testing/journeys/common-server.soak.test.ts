// Two people, each with the file of a release that belongs to one server for both.
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import { chatOf } from '../desk/chatting';
import { until } from '../desk/private-desktop';
import { prepareReleasedApplication, startVendor, type Vendor } from '../desk/released-application';

let vendor: Vendor;
beforeAll(async () => {
  vendor = await startVendor();
}, 600_000);
afterAll(() => vendor?.stop());

async function join(name: string) {
  const app = await prepareReleasedApplication(vendor);
  onTestFinished(app.stop);
  await app.start();
  const username = name.toLowerCase();
  await app.signIn(vendor.server.server.accounts.create({ email: `${username}@example.org`, name }).id);
  const chat = chatOf(app);
  const slot = await chat.own();
  await chat.enrol(slot, name);
  await chat.ok('hvchat:claimUsername', slot, username);
  return { ...chat, slot };
}

test('they find each other by their names and chat', { timeout: 600_000 }, async () => {
  const budi = await join('Budi');
  const sari = await join('Sari');
  const found = await budi.ok('hvchat:lookupUser', budi.slot, 'sari');
  const { conversation_id } = await budi.ok('hvchat:createConversation', budi.slot, {
    kind: 'direct',
    accounts: [found!.account_id],
  });
  await budi.ok('hvchat:sendMessage', budi.slot, { conversation_id, text: 'Halo Sari' });
  await until(async () => (await sari.state(sari.slot)).unread === 1, 'the message', 60_000);
  const { messages } = await sari.ok('hvchat:readMessages', sari.slot, { conversation_id, limit: 10 });
  expect(messages.map(({ text }) => text)).toEqual(['Halo Sari']);
});
