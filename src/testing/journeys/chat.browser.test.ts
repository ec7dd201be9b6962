// The built-in chat in the whole application: its own engine, the local server's relay, and a friend on another computer.
import { afterAll, beforeAll, expect, test } from 'vitest';
import { addChatComputer, type ChatComputer } from '../chat/chat-sessions';
import { type Application, prepareApplication } from '../desk/application';
import { chatOf } from '../desk/chatting';
import { collectNotifications } from '../desk/notifications';
import { until } from '../desk/private-desktop';

let app: Application;
let friend: ChatComputer;
let notifications: Awaited<ReturnType<typeof collectNotifications>>;

beforeAll(async () => {
  app = await prepareApplication({ server: 'own', environment: { HV_E2E: undefined } });
  notifications = await collectNotifications(app.desktop);
  await app.start();
});
afterAll(async () => {
  await friend?.stop();
  await app?.stop();
});

test('a signed-in person joins the chat, writes to a friend and is answered; after a restart all is there', async () => {
  const { own, enrol, ok, state, phase, engines, engineIds } = chatOf(app);
  await app.ui.getByRole('button', { name: 'Sign in with your browser' }).click();
  const slot = await own();
  await enrol(slot, 'Budi');

  friend = await addChatComputer(app.server, { accountId: app.server.account().id });
  const friendId = await friend.enrol('Sari');
  const { conversation_id } = await ok('hvchat:createConversation', slot, { kind: 'direct', accounts: [friendId] });
  await ok('hvchat:sendMessage', slot, { conversation_id, text: 'Halo Sari' });
  await until(() => friend.notices.length > 0, 'the message');
  expect(await friend.texts(conversation_id)).toEqual(['Halo Sari']);
  await friend.expectOk(friend.requests['hvchat:sendMessage']({ conversation_id, text: 'Halo Budi' }));
  await expect.poll(async () => (await state(slot)).unread).toBe(1);
  await until(() => notifications.length > 0, 'the notification');
  expect(notifications[0]).toEqual({ title: 'Sari', body: 'Halo Budi' });

  const killed = engineIds();
  expect(killed).toHaveLength(1);
  process.kill(killed[0]!, 'SIGKILL');
  await until(() => engines() === 1 && engineIds()[0] !== killed[0], 'the next engine');
  await phase(slot, 'ready');

  await app.quit();
  expect(engines()).toBe(0);
  await app.start();
  const again = await own();
  await phase(again, 'ready');
  const { messages } = await ok('hvchat:readMessages', again, { conversation_id, limit: 10 });
  expect(messages.map(({ text }) => text)).toEqual(['Halo Sari', 'Halo Budi']);
  expect(app.log()).not.toMatch(/Halo Sari|Halo Budi|eyJ/);
});
