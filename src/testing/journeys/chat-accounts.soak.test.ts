// Five chat accounts in one window, added, used and ended as a person does it, with an engine each.
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { chatOf } from '../desk/chatting';
import { startLockableApplication } from '../desk/lockable-application';
import { until } from '../desk/private-desktop';
import { invoke } from '../desk/two-applications';

const FRIENDS = ['Sari', 'Dewi', 'Made', 'Putu'];

test('five accounts chat side by side, each with its own sign-in, badge and notifications', {
  timeout: 900_000,
}, async () => {
  const desk = await startLockableApplication({ server: 'own', environment: { HV_E2E: undefined } });
  onTestFinished(desk.stop);
  const { app } = desk;
  const { server } = app.server;
  const button = (name: string | RegExp) => app.ui.getByRole('button', { name }).first();
  const chat = chatOf(app);
  const { ok, state, phase, accounts, engines } = chat;

  /** In the dialog and in the browser. */
  async function approve(accountId: string) {
    await button('Continue').click();
    const code = app.ui.getByRole('img', { name: /^Code:/ });
    await code.waitFor();
    expect(server.deviceCodes.approve((await code.textContent())!, accountId)).toBe(true);
    await app.ui.getByRole('dialog').waitFor({ state: 'detached', timeout: 60_000 });
  }
  const runCommand = async (words: string) => {
    await button(/Search/).click();
    await app.ui.getByRole('combobox').fill(words);
    await app.ui.getByRole('option', { name: words }).first().click();
  };

  await button('Sign in with your browser').click();
  const own = await chat.own();
  const ownId = await chat.enrol(own, 'Budi');

  const ids: string[] = [];
  for (const name of FRIENDS) {
    const id = chat.invite(name);
    await runCommand('HV Chat: Add account');
    await approve(id);
    ids.push(id);
    const { slot } = await until(async () => (await accounts())[ids.length], name);
    await chat.enrol(slot, name);
  }
  const [, ...friends] = (await accounts()).map(({ slot }) => slot);
  expect(engines()).toBe(5);
  expect(readdirSync(join(app.userData, 'hvchat')).filter((name) => /^[\w-]{43}$/.test(name))).toHaveLength(5);

  await app.ui.getByTestId('home-button').click();
  for (const [place, slot] of friends.entries()) {
    const { conversation_id } = await ok('hvchat:createConversation', slot, {
      kind: 'direct',
      accounts: [ownId],
    });
    await ok('hvchat:sendMessage', slot, { conversation_id, text: `Halo dari ${FRIENDS[place]}` });
  }
  await until(async () => (await state(own)).unread === 4, 'four chats');
  await button(/^HV Chat · .*Primary account, .*4 unread/).waitFor();
  await until(() => desk.notifications.length > 0, 'a notification');

  await app.restart();
  for (const slot of [own, ...friends]) await phase(slot, 'ready');
  expect([engines(), (await state(own)).unread]).toEqual([5, 4]);

  // A sign-in that ends on the web, and begins again in the same place.
  const [ended] = friends;
  const login = server.logins.listAll(ids[0]!).at(-1)!;
  server.logins.end(login.id);
  await until(async () => (await accounts())[1]!.login === 'ended', 'the end of the sign-in', 30_000);
  expect(engines()).toBe(4);
  await button(/^HV Chat · .*Signed out/).click();
  await button('Sign in again').click();
  await approve(ids[0]!);
  await phase(ended!, 'ready');
  expect((await accounts()).map(({ slot }) => slot)).toEqual([own, ...friends]);

  // A click on a notification opens the account that it belongs to.
  await app.ui.getByTestId('home-button').click();
  const made = (await accounts())[3]!;
  const { conversations } = await ok('hvchat:readConversations', own);
  for (const { conversation_id } of conversations) {
    await ok('hvchat:sendMessage', own, { conversation_id, text: 'Halo semua' });
  }
  const forMade = () =>
    desk.notifications.find(({ title, body }) => title.includes(made.label) && body.includes('Halo semua'));
  const { title } = await until(forMade, 'the notification');
  desk.notifications.click(title);
  await app.ui.locator(`button[aria-current=page][aria-label*="${made.label}"]`).waitFor();

  // Whoever quits while messages are on their way is asked first, also when the window is closed to the tray.
  const tellEngines = (signal: NodeJS.Signals) => chat.engineIds().map((id) => process.kill(id, signal));
  const boxWith = (text: string) =>
    until(async () => {
      for (const page of app.pages()) if (await page.getByText(text).first().isVisible()) return page;
      return null;
    }, text);
  await invoke(app, 'window:close');
  tellEngines('SIGSTOP');
  const { conversation_id } = conversations[0]!;
  const sent = chat.ask('hvchat:sendMessage', own, { conversation_id, text: 'Sedang jalan' });
  await until(async () => (await state(own)).unsent.confirming > 0, 'a message on its way');
  await desk.clickInTray('Quit');
  const box = await boxWith('Some HV Chat messages have not been sent.');
  await box.getByRole('button', { name: 'Wait' }).click();
  tellEngines('SIGCONT');
  await sent;
  await until(async () => (await state(own)).unsent.confirming === 0, 'the delivery', 90_000);
  await desk.clickInTray('Quit').catch(() => {}); // it ends before it answers
  await until(() => engines() === 0, 'the end');

  for (const secret of [own, ...friends, ...ids, 'Halo', 'eyJ', 'example.org']) expect(app.log()).not.toContain(secret);
  expect(app.server.faults).toEqual([]);
});
