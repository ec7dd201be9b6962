// A computer's files come back from a backup, or are used on two computers, and their owner chats on.
import { cpSync, renameSync } from 'node:fs';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { addSari, type ChatComputer } from '../chat/chat-sessions';
import { type Application, startApplication } from '../desk/application';

let app: Application;
let sari: ChatComputer;

const button = (name: string | RegExp) => app.ui.getByRole('button', { name }).last();
const composer = () => app.ui.getByRole('textbox', { name: /Write a message/ }).last();
const bubble = (text: string) => app.ui.getByRole('log').getByRole('article').filter({ hasText: text }).last();

async function write(text: string) {
  await composer().fill(text);
  await app.ui.keyboard.press('Enter');
  await bubble(text)
    .getByRole('img', { name: /Delivered|Read/ })
    .waitFor({ timeout: 60_000 });
}

async function openChat() {
  await button('HV Chat').click();
  await app.ui.getByRole('option', { name: /^Sari/ }).first().click();
  await composer().waitFor();
}

beforeAll(async () => {
  app = await startApplication({ server: 'own', environment: { HV_E2E: undefined } });
  await button('Sign in with your browser').click();
  sari = await addSari(app.server);
  await sari.expectOk(sari.requests['hvchat:claimUsername']('sari_w'));
  await button('HV Chat').click();
  await button('Join the beta').click();
  await button('Get started').click();
  const name = app.ui.getByRole('textbox', { name: 'Display name' }).last();
  if (await name.isVisible()) {
    await name.fill('Budi Santoso');
    await button('Use this name').click();
  }
  await app.ui.getByRole('textbox', { name: '@username' }).last().fill('budis');
  await button('Claim and finish').click();
  await button('Start a chat').click();
  await app.ui.keyboard.type('@sari_w');
  await app.ui.keyboard.press('Enter');
  await button('Start chat').click();
});
afterAll(async () => {
  await sari?.stop();
  await app?.stop();
});

async function textsAtSari() {
  const { conversations } = await sari.expectOk(sari.requests['hvchat:readConversations']());
  return sari.texts(conversations[0]!.conversation_id);
}

test('what is typed is kept to the last letter before quitting, and what is written with old files arrives', async () => {
  await write('Before the backup');
  const copy = `${app.userData}-copy`;
  await app.quit();
  cpSync(app.userData, copy, { recursive: true });
  await app.restart();
  await openChat();
  for (const text of ['Lost 1', 'Lost 2', 'Lost 3']) await write(text);
  await composer().fill('');
  await composer().pressSequentially('Typed at the last moment');
  await app.quit();
  await app.restart();
  await openChat();
  await expect.poll(() => composer().inputValue()).toBe('Typed at the last moment');
  await app.quit();

  const elsewhere = `${app.userData}-elsewhere`;
  renameSync(app.userData, elsewhere);
  renameSync(copy, app.userData);
  await app.restart();
  await openChat();
  for (const text of ['After 1', 'After 2', 'After 3', 'After 4']) await write(text);
  expect((await textsAtSari()).slice(-4)).toEqual(['After 1', 'After 2', 'After 3', 'After 4']);
  await app.quit();

  // It was no backup: the newer files are still in use, on another computer.
  renameSync(app.userData, copy);
  renameSync(elsewhere, app.userData);
  await app.restart();
  await button('HV Chat').click();
  await app.ui.getByRole('heading', { name: 'Session is in use elsewhere' }).waitFor();
  await button('Try again').click();
  await openChat();
  await write('After all');
  expect((await textsAtSari()).at(-1)).toBe('After all');
});
