// The built-in chat in the whole application: its own engine, the local server's relay, and a friend on another computer.
import { execFileSync } from 'node:child_process';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Answer, CallArguments } from '../../shared/bridge/message-types';
import type { UiBridge } from '../../shared/bridge/ui-bridge';
import type { RequestOf } from '../../shared/bridge/ui-messages';
import { addChatComputer, type ChatComputer } from '../chat/chat-sessions';
import { type Application, startApplication } from '../desk/application';
import { until } from '../desk/private-desktop';

type ChatRequest = RequestOf<'chatSession' | 'chatAccounts' | 'chatDrafts'>;
let app: Application;
let friend: ChatComputer;

beforeAll(async () => {
  app = await startApplication({ server: 'own', environment: { HV_E2E: undefined } });
});
afterAll(async () => {
  await friend?.session.dispose();
  await app?.stop();
});

const ask = <Channel extends ChatRequest>(channel: Channel, ...args: CallArguments<Channel>) =>
  app.ui.evaluate(
    ([name, given]) =>
      (window as unknown as { hv: UiBridge }).hv.invoke(name as 'hvchat:readState', ...(given as [string])),
    [channel, args] as const,
  ) as Promise<Answer<Channel>>;
const slotOfAccount = async () => (await ask('hvchat:readAccounts')).accounts[0]?.slot;
const engines = () =>
  execFileSync('ps', ['-eo', 'pid,args'], { encoding: 'utf8' })
    .split('\n')
    .filter((line) => line.includes(app.appFolder) && line.includes('hvchat-engine'));

test('a signed-in person joins the chat, writes to a friend and is answered; after a restart all is there', async () => {
  await app.ui.getByRole('button', { name: 'Sign in with your browser' }).click();
  const slot = (await until(slotOfAccount, 'the chat account'))!;
  const phase = (wanted: string) => expect.poll(async () => (await ask('hvchat:readState', slot)).phase).toBe(wanted);
  await phase('no_access');
  expect(await ask('hvchat:joinBeta', slot)).toMatchObject({ ok: true, value: { access: true } });
  await phase('needs_enroll');
  expect(await ask('hvchat:setDisplayName', slot, 'Budi')).toMatchObject({ ok: true });
  expect(await ask('hvchat:enrollFirst', slot, 'Desk')).toMatchObject({ ok: true });
  await phase('ready');

  friend = await addChatComputer(app.server, { accountId: app.server.account().id });
  const friendId = await friend.enrol('Sari');
  const created = await ask('hvchat:createConversation', slot, { kind: 'direct', accounts: [friendId] });
  const conversation_id = created.ok ? created.value.conversation_id : '';
  expect(await ask('hvchat:sendMessage', slot, { conversation_id, text: 'Halo Sari' })).toMatchObject({ ok: true });
  await until(() => friend.notices.length > 0, 'the message');
  expect(await friend.texts(conversation_id)).toEqual(['Halo Sari']);
  await friend.expectOk(friend.requests['hvchat:sendMessage']({ conversation_id, text: 'Halo Budi' }));
  await expect.poll(async () => (await ask('hvchat:readState', slot)).unread).toBe(1);
  expect(engines()).toHaveLength(1);

  await app.quit();
  expect(engines()).toEqual([]);
  await app.start();
  const again = (await until(slotOfAccount, 'the chat account'))!;
  await expect.poll(async () => (await ask('hvchat:readState', again)).phase).toBe('ready');
  const read = await ask('hvchat:readMessages', again, { conversation_id, limit: 10 });
  expect(read.ok && read.value.messages.map(({ text }) => text)).toEqual(['Halo Sari', 'Halo Budi']);
  expect(app.log()).not.toMatch(/Halo Sari|Halo Budi|eyJ/);
});
