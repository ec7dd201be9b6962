// Two people chat: one in the window, by its screens alone, the other on another computer. Both have real engines.
import { afterAll, beforeAll, expect, test } from 'vitest';
import { addChatComputer, addSari, type ChatComputer } from '../chat/chat-sessions';
import { type Application, startApplication } from '../desk/application';
import { chatOf } from '../desk/chatting';
import { until } from '../desk/private-desktop';

let app: Application;
let sari: ChatComputer;
let direct: string;

const button = (name: string | RegExp) => app.ui.getByRole('button', { name }).last();
const field = (name: string | RegExp) => app.ui.getByRole('textbox', { name }).last();
const messages = () => app.ui.getByRole('log').getByRole('article');
const bubble = (text: string | RegExp) => messages().filter({ hasText: text }).last();
const dialog = () => app.ui.getByRole('dialog').last();
const openConversation = (name: string | RegExp) => app.ui.getByRole('option', { name }).first().click();

async function write(text: string) {
  await field(/Write a message/).fill(text);
  await app.ui.keyboard.press('Enter');
  await bubble(text).waitFor();
}
const sariHas = (text: string, conversation = direct) =>
  until(async () => (await sari.texts(conversation)).includes(text), `"${text}" at Sari's`);
const sariSends = (text: string, facts: object = {}, conversation = direct) =>
  sari.expectOk(sari.requests['hvchat:sendMessage']({ conversation_id: conversation, text, ...facts }));

beforeAll(async () => {
  app = await startApplication({ server: 'own', environment: { HV_E2E: undefined } });
  await button('Sign in with your browser').click();
  sari = await addSari(app.server);
  await sari.expectOk(sari.requests['hvchat:claimUsername']('sari_w'));
});
afterAll(async () => {
  await sari?.stop();
  await app?.stop();
});

test('joins the beta, chooses a name, and registers this computer', async () => {
  await button('HV Chat').click();
  await button('Join the beta').click();
  await button('Get started').click();
  const name = field('Display name');
  if (await name.isVisible()) {
    await name.fill('Budi Santoso');
    await button('Use this name').click();
  }
  await field('@username').fill('@Budi S');
  await expect.poll(() => field('@username').inputValue()).toBe('budis');
  await button('Claim and finish').click();
  await app.ui.getByText('No conversations yet').waitFor({ timeout: 60_000 });
});

test('finds a friend, and they write, answer, react, edit and delete', async () => {
  await button('Start a chat').click();
  await app.ui.keyboard.type('@Sari_W');
  await app.ui.keyboard.press('Enter');
  await dialog().getByText('Sari Wulandari').waitFor();
  await button('Start chat').click();
  await expect.poll(() => field(/Write a message/).evaluate((one) => one === document.activeElement)).toBe(true);
  await write('Halo Sari');
  direct = await until(async () => {
    const { conversations } = await sari.expectOk(sari.requests['hvchat:readConversations']());
    return conversations[0]?.conversation_id;
  }, 'the conversation');
  await sariHas('Halo Sari');

  await sariSends('Halo Budi');
  await bubble('Halo Budi').waitFor();
  await bubble('Halo Budi').focus();
  await app.ui.keyboard.press('r');
  await write('Apa kabar?');
  await bubble('Apa kabar?')
    .getByRole('button', { name: /Halo Budi/ })
    .waitFor();

  await bubble('Halo Budi').hover();
  await bubble('Halo Budi').getByRole('button', { name: 'React' }).click();
  await button('👍').click();
  await until(async () => {
    const { messages: all } = await sari.expectOk(
      sari.requests['hvchat:readMessages']({ conversation_id: direct, limit: 9 }),
    );
    return all.some(({ reactions }) => reactions[0]?.emoji === '👍');
  }, 'the reaction');

  await field(/Write a message/).focus();
  await app.ui.keyboard.press('ArrowUp');
  await field(/Write a message/).fill('Apa kabarmu?');
  await app.ui.keyboard.press('Enter');
  await sariHas('Apa kabarmu?');

  await bubble('Halo Sari').click({ button: 'right' });
  await app.ui.getByRole('menuitem', { name: 'Delete for everyone' }).click();
  await button('Delete').click();
  await until(async () => !(await sari.texts(direct)).includes('Halo Sari'), 'the deletion');
  await bubble('This message was deleted').waitFor();
});

test('compares the safety number', async () => {
  const me = (await chatOf(app).state(await chatOf(app).own())).accountId!;
  const { digits } = await sari.expectOk(sari.requests['hvchat:readSafety'](me));
  await button('Conversation details').click();
  await button('Safety number').click();
  await expect
    .poll(async () => (await dialog().textContent())?.replace(/\s/g, ''))
    .toContain(digits.replace(/\s/g, ''));
  await dialog().getByRole('switch').click();
  await expect.poll(() => dialog().getByRole('switch').isChecked()).toBe(true);
  await button('Close').click();
});

test('makes a group and mentions a member; the search opens the message again', async () => {
  await button('New chat').click();
  await button('Create a group').click();
  await field('Group name').fill('Toko Batik');
  await field('@username').fill('sari_w');
  await app.ui.keyboard.press('Enter');
  await button(/^Remove Sari/).waitFor();
  await button('Create group').click();
  await app.ui.getByRole('region', { name: 'Toko Batik' }).waitFor();
  await field(/Write a message/).pressSequentially('Selamat datang @sar');
  await app.ui
    .getByRole('option', { name: /Sari Wulandari/ })
    .last()
    .waitFor();
  await app.ui.keyboard.press('Enter');
  await app.ui.keyboard.press('Enter');
  await bubble('Selamat datang @sari_w').waitFor();
  await until(() => sari.session.state().mentionUnread > 0, 'the mention');

  await field('Search names or messages').fill('datang');
  await app.ui.getByRole('button', { name: /Selamat datang/ }).click();
  await bubble('Selamat datang').waitFor();
  await field('Search names or messages').fill('');
});

test('links another device by its code, and removes it', async () => {
  const second = await addChatComputer(app.server, {
    accountId: app.server.server.accounts.findByEmail('owner@localhost')!.id,
  });
  second.session.start();
  await second.phase('needs_enroll');
  const offer = await second.expectOk(second.requests['hvchat:linkStartNew']('Laptop lama'));
  await button('Profile and devices').click();
  await app.ui.getByRole('tab', { name: 'Devices' }).click();
  await field('Code from the new device').fill(offer.code);
  await button('Continue').click();
  await app.ui.getByText('I am holding this new device right now').click();
  await app.ui.getByRole('button', { name: 'Approve device' }).click({ timeout: 15_000 });
  await second.phase('ready');

  await button('Not me, remove it').click();
  await dialog().getByText('Laptop lama').first().waitFor();
  await dialog()
    .getByRole('button', { name: /^Remove/ })
    .click();
  await second.phase('ended');
  await second.stop();
});

test('blocks and reports', async () => {
  await openConversation(/^Sari/);
  await button('Block').click();
  await dialog().getByRole('button', { name: 'Block' }).click();
  await button('Unblock').waitFor();
  await sariSends('Masih di sana?');
  await app.ui.getByRole('option', { name: /^Sari/ }).getByText('Message from an account you blocked').waitFor();
  expect(await bubble('Masih di sana?').count()).toBe(0);
  await button('Unblock').click();
  await dialog().getByRole('button', { name: 'Unblock' }).click();
  await button('Report').click();
  await button('Send report').click();
  await app.ui.getByText('Report sent. Thank you.').first().waitFor();
  expect(app.log()).not.toMatch(/Halo Sari|Halo Budi|eyJ/);
});
