// A release that brings its own server, step by step: from the first double click over a restart of the computer to its
// update.
import { execFileSync } from 'node:child_process';
import { createHash, X509Certificate } from 'node:crypto';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { pinOf, readServerKey } from '../../local-server/frame/server-key';
import { signUpAsStranger } from '../chat/chat-account';
import { createChatDevice } from '../chat/chat-device';
import { chatOf } from '../desk/chatting';
import { writeOpenBrowser } from '../desk/inspector';
import { until } from '../desk/private-desktop';
import { prepareReleasedApplication, startVendor, type Vendor } from '../desk/released-application';
import { connectAssistant } from '../fixtures/test-assistant';
import { makeCertificate, startTestProxy, startTlsFront } from '../fixtures/test-gateways';
import { CHATS, startPracticePages } from '../practice-pages/practice-pages';

type Friend = ReturnType<typeof createChatDevice<Awaited<ReturnType<typeof signUpAsStranger>>>>;

const LIMIT = { timeout: 900_000 };
/**
 * The built program, so `dist` has to exist before this runs.
 */
const SERVER_PROGRAM = resolve(import.meta.dirname, '../../../dist/server/main.js');
const TELEGRAM = 'https://web.telegram.org/k/';

/**
 * The tests are steps of one story and share all of this: the first makes the friend and the
 * conversation, and the last goes on with both. None of the later ones can run without the first.
 */
let folder: string;
let vendor: Vendor;
let app: Awaited<ReturnType<typeof prepareReleasedApplication>>;
let pages: Awaited<ReturnType<typeof startPracticePages>>;
let friend: Friend;
let conversation_id: string;
const certificate = makeCertificate('DNS:web.telegram.org');
/**
 * The friend's device gets this list, and the last step expects it to be empty still.
 */
const faults: unknown[] = [];
const said: string[] = [];

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'halvana-whole-'));
  pages = await startPracticePages();
  vendor = await startVendor({ givesServer: true });
  const key = new X509Certificate(certificate.cert).publicKey.export({ type: 'spki', format: 'der' });
  // The SHA-256 of the public key in base64, the form in which Chromium takes its list. The
  // browser then accepts certificates with this key and goes on checking others.
  const trusted = createHash('sha256').update(key).digest('base64');
  const browser = writeOpenBrowser(folder, [`--ignore-certificate-errors-spki-list=${trusted}`]);
  app = await prepareReleasedApplication(vendor, { HV_BROWSER: browser });
}, LIMIT.timeout);
afterAll(async () => {
  // The friend goes first, while the server it is connected to still runs. The folder goes last,
  // since the friend's device uses it. The question marks cover a setup that failed halfway.
  await friend?.stop();
  await Promise.all([app?.stop(), vendor?.stop(), pages?.stop()]);
  rmSync(folder, { recursive: true, force: true });
});

/**
 * Read anew at each call, because a restart or an update starts another server process and writes
 * other values.
 */
const serverNote = () => JSON.parse(readFileSync(join(app.serverFolder, 'running.json'), 'utf8'));
const origin = () => `http://127.0.0.1:${serverNote().port}`;

/**
 * Sends one message each way and then compares the whole conversation, with what was said before a
 * restart or an update. A lost, doubled or misplaced message fails here. Three talks make six
 * messages; more than five would exceed the limit of 10.
 */
async function talk(text: string) {
  const { own, ok, phase } = chatOf(app);
  const slot = await own();
  await phase(slot, 'ready');
  await ok('hvchat:sendMessage', slot, { conversation_id, text });
  await until(async () => (await friend.texts(conversation_id)).includes(text), 'the message', 60_000);
  await friend.send(conversation_id, `${text}!`);
  said.push(text, `${text}!`);
  const read = async () =>
    (await ok('hvchat:readMessages', slot, { conversation_id, limit: 10 })).messages.map((message) => message.text);
  await expect.poll(read).toEqual(said);
}

test('one click signs in, and a friend answers in HV Chat', LIMIT, async () => {
  await app.start();
  await app.ui.getByRole('button', { name: 'Sign in with your browser' }).click();
  await app.isSignedIn();
  const { own, enrol, ok } = chatOf(app);
  await enrol(await own(), 'Budi');

  const endpoint = { url: `${origin().replace('http', 'wss')}/v1/ws`, pins: [pinOf(readServerKey(app.serverFolder))] };
  friend = createChatDevice({ account: await signUpAsStranger(origin(), 'Sari'), folder, endpoint, faults });
  await friend.start();
  await friend.call('enroll.first', { label: 'Laptop' });
  const chat = { kind: 'direct' as const, accounts: [friend.id] };
  ({ conversation_id } = await ok('hvchat:createConversation', await own(), chat));
  await talk('Halo');
});

test('an assistant answers a chat', LIMIT, async () => {
  // A release opens only the real address, so what is there for it is decided on the way.
  const [front, proxy] = await Promise.all([
    startTlsFront(Number(new URL(pages.telegram.url).port), certificate),
    startTestProxy(),
  ]);
  // The way is application, proxy, front, practice page. The proxy sends the connection to the
  // front, which shows the certificate for the Telegram address and passes the requests on to the
  // practice page.
  proxy.misbehave({ divertTo: front.port });
  const way = { name: 'Way', type: 'http', host: '127.0.0.1', port: proxy.port };
  const { id: networkProfileId } = await app.ask<{ id: string }>('network:create', way);
  // The address stays the real one; only the network profile leads this service through the proxy.
  const service = { type: 'telegram', name: 'Telegram', url: TELEGRAM, networkProfileId };
  const { id: account } = await app.ask<{ id: string }>('services:add', service);
  // Without these two permissions the assistant could neither list the chats nor answer.
  await app.ask('services:update', account, { ai: { read: true, send: true } });

  // Runs the server's own `token` command against the folder and port of the running server, and
  // takes the token from what it prints.
  const words = [SERVER_PROGRAM, 'token', '--folder', app.serverFolder, '--port', String(serverNote().port)];
  const [, token = ''] = /Bearer (\S+)/.exec(execFileSync(process.execPath, words, { encoding: 'utf8' })) ?? [];
  const assistant = await connectAssistant(origin(), token);
  const unread = async () => JSON.stringify(await assistant.use('list_unread', { account }));
  await expect.poll(unread, { timeout: 60_000 }).toContain(CHATS.unread3.title);
  const answer = { account, to: `@${CHATS.unread3.username}`, text: 'Glad that it fits' };
  expect(await assistant.use('send_message', answer)).toMatchObject({ status: 'sent' });
  // Seen from the page itself: exactly one message, in the right chat.
  expect(pages.telegram.sent()).toEqual([{ chat: 'unread3', text: answer.text }]);
  await assistant.client.close();
  for (const { stop } of [front, proxy]) stop();
});

test('after a restart the menu has it, and after an update all goes on at the same address', LIMIT, async () => {
  // Taken before the kill, to compare with the address after restart and update.
  const before = origin();
  await app.kill(); // the computer restarts
  await app.startFromMenu();
  await app.isSignedIn();
  await talk('Masih di sini');

  // `--to` puts the release into the folder of the application's own server, so the update comes
  // from there.
  await vendor.release('0.6.0', '--to', join(app.serverFolder, 'desktop'));
  await app.download();
  await app.ui.getByRole('button', { name: 'Install version 0.6.0 and restart the app' }).click();
  expect(await app.arrive()).toBe('0.6.0');
  await app.isSignedIn();
  await talk('Versi baru');
  // Linux shows here how the process was started. The version in it proves that the server was
  // replaced too and that no old one is still answering.
  expect(readFileSync(`/proc/${serverNote().processId}/cmdline`, 'utf8')).toContain('0.6.0');
  // The friend's device keeps the endpoint it was given in the first step, so another port would
  // cut it off.
  expect(origin()).toBe(before);
  expect(faults).toEqual([]);
});
