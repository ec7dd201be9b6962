// A release that brings its own server, from the first double click over a restart of the computer to its update.
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { pinOf, readServerKey } from '../../local-server/frame/server-key';
import { signUpAsStranger } from '../chat/chat-account';
import { createChatDevice } from '../chat/chat-device';
import { chatOf } from '../desk/chatting';
import { until } from '../desk/private-desktop';
import { prepareReleasedApplication, startVendor } from '../desk/released-application';

test('one file signs in with one click, chats, and goes on after a restart and an update', async () => {
  const vendor = await startVendor({ givesServer: true });
  onTestFinished(vendor.stop);
  const app = await prepareReleasedApplication(vendor);
  onTestFinished(app.stop);
  const origin = () => {
    const { port } = JSON.parse(readFileSync(join(app.serverFolder, 'running.json'), 'utf8'));
    return `http://127.0.0.1:${port}`;
  };

  await app.start();
  await app.ui.getByRole('button', { name: 'Sign in with your browser' }).click();
  await app.isSignedIn();
  const home = origin();
  const { own, enrol, ok, phase } = chatOf(app);
  await enrol(await own(), 'Budi');

  const folder = mkdtempSync(join(tmpdir(), 'halvana-friend-'));
  const faults: unknown[] = [];
  const pins = [pinOf(readServerKey(app.serverFolder))];
  const endpoint = { url: `${home.replace('http', 'wss')}/v1/ws`, pins };
  const friend = createChatDevice({ account: await signUpAsStranger(home, 'Sari'), folder, endpoint, faults });
  onTestFinished(async () => {
    await friend.stop();
    rmSync(folder, { recursive: true, force: true });
  });
  await friend.start();
  await friend.call('enroll.first', { label: 'Laptop' });
  const chat = { kind: 'direct' as const, accounts: [friend.id] };
  const { conversation_id } = await ok('hvchat:createConversation', await own(), chat);

  const said: string[] = [];
  async function talk(text: string) {
    const slot = await own();
    await phase(slot, 'ready');
    await ok('hvchat:sendMessage', slot, { conversation_id, text });
    said.push(text);
    await until(async () => (await friend.texts(conversation_id)).includes(text), 'the message', 60_000);
    await friend.send(conversation_id, `${text}!`);
    said.push(`${text}!`);
    const read = async () =>
      (await ok('hvchat:readMessages', slot, { conversation_id, limit: 10 })).messages.map((message) => message.text);
    await expect.poll(read).toEqual(said);
  }
  await talk('Halo');

  await app.kill(); // as when the computer restarts
  await app.start();
  await app.isSignedIn();
  expect(origin()).toBe(home);
  await talk('Masih di sini');

  await vendor.release('0.6.0', '--to', join(app.serverFolder, 'desktop'));
  await app.download();
  await app.ui.getByRole('button', { name: 'Install version 0.6.0 and restart the app' }).click();
  expect(await app.arrive()).toBe('0.6.0');
  await app.isSignedIn();
  expect(origin()).toBe(home);
  const serverLine = () => {
    const { processId } = JSON.parse(readFileSync(join(app.serverFolder, 'running.json'), 'utf8'));
    return readFileSync(`/proc/${processId}/cmdline`, 'utf8');
  };
  await expect.poll(serverLine).toContain('0.6.0');
  await talk('Versi baru');
  expect(faults).toEqual([]);
});
