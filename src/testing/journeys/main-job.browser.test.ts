// The main job, in one application and step by step: a newcomer passes the gate and allows two services; an assistant
// and the dashboard then read and answer chats in them.
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Order } from '../../local-server/hub/commands';
import { type AssistedApplication, startAssistedApplication, TELEGRAM, WHATSAPP } from '../desk/assisted-application';
import type { Wire } from '../fixtures/scripted-desktop';
import type { TestAssistant } from '../fixtures/test-assistant';
import { CHATS } from '../practice-pages/practice-pages';

const DEWI = CHATS.unread3;
const ANSWER = 'Glad that it fits 😀\nSee you soon';
const BOTH = [
  { ...WHATSAPP, to: `+${DEWI.phone}` },
  { ...TELEGRAM, to: `@${DEWI.username}` },
];

let desk: AssistedApplication;
let assistant: TestAssistant;
beforeAll(async () => {
  desk = await startAssistedApplication();
});
afterAll(() => desk?.stop());

const fromDashboard = (type: string, order: Partial<Order> = {}): Promise<Wire> =>
  desk.app.server.command(type, { origin: 'web', ...order });

test('one click passes the gate; the assistant sees the services, and may do nothing until it is allowed', async () => {
  await desk.passGate();
  assistant = await desk.connectAssistant();
  const listed = async () => (await assistant.use('list_services')).services;
  expect(await listed()).toMatchObject(BOTH.map(({ id }) => ({ account: id, ai: { read: false, send: false } })));
  expect(await assistant.use('read_conversation', { account: WHATSAPP.id, chat: DEWI.title })).toMatchObject({
    refusal: { code: 'permission_denied' },
  });

  await desk.allow(WHATSAPP);
  await desk.allow(TELEGRAM);
  await expect.poll(listed).toMatchObject(BOTH.map(() => ({ ai: { read: true, send: true } })));
});

// WhatsApp is on the screen, with a chat of the person's own; Telegram wakes in the background.
test.each(BOTH)('the assistant finds an unread chat in $name, reads it and answers', async ({ id, type, to }) => {
  const page = desk.pages[type];
  const { services } = await assistant.use('list_unread', { account: id });
  expect(services[0].chats).toContainEqual(
    expect.objectContaining({ chat: DEWI.title, unread: 3, preview: 'Thank you!' }),
  );
  await page.switchChat('drafted');

  expect(await assistant.use('read_conversation', { account: id, chat: DEWI.title, limit: 2 })).toMatchObject({
    chat: DEWI.title,
    messages: [
      { direction: 'in', text: 'Fits well' },
      { direction: 'in', text: 'Thank you!' },
    ],
  });
  expect(await assistant.use('send_message', { account: id, to, text: ANSWER })).toMatchObject({
    status: 'sent',
    chat: DEWI.title,
  });
  expect(page.sent()).toEqual([{ chat: 'unread3', text: ANSWER }]);
  await expect.poll(page.shown).toMatchObject({ chat: 'drafted', editorText: CHATS.drafted.draft });
  expect(page.missteps()).toEqual([]);
});

test('the dashboard reads and sends by name while the assistant is paused, and runs its own commands', async () => {
  expect(await fromDashboard('app.status')).toMatchObject({ error: { code: 'web_control_disabled' } });
  await desk.switchWebControlOn();
  expect(await fromDashboard('ai.set_paused', { payload: { paused: true } })).toMatchObject({
    result: { ai_paused: true },
  });
  expect(await assistant.use('list_services')).toMatchObject({ refusal: { code: 'paused' } });

  for (const { id: account, type } of BOTH) {
    const chat = CHATS.saved.title;
    expect(await fromDashboard('conversation.read', { account, payload: { chat } })).toMatchObject({
      result: { chat },
    });
    expect(await fromDashboard('message.send', { account, payload: { to: chat, text: 'On my way' } })).toMatchObject({
      result: { status: 'sent', chat_id: expect.any(String) },
    });
    expect(desk.pages[type].sent().slice(1)).toEqual([{ chat: 'saved', text: 'On my way' }]);
  }

  const loads = desk.pages.whatsapp.loads().length;
  expect(await fromDashboard('service.reload', { account: WHATSAPP.id })).toMatchObject({
    result: { reloaded: true },
  });
  await expect.poll(() => desk.pages.whatsapp.loads().length).toBe(loads + 1);
  expect(await fromDashboard('app.lock')).toMatchObject({ error: { code: 'lock_not_configured' } });
  expect(await fromDashboard('app.update')).toMatchObject({ result: { state: 'disabled', reason: 'dev' } });
  expect(await fromDashboard('app.status')).toMatchObject({ ok: true });
  expect(await fromDashboard('ai.set_paused', { payload: { paused: false } })).toMatchObject({
    result: { ai_paused: false },
  });
});

test('a send runs once: delivered again, after a lost link, and after a kill', async () => {
  const { app, pages } = desk;
  const { commands } = app.server.server.hub;
  const link = await app.server.link();
  const send = (text: string) =>
    commands.give({
      deviceId: link.device.id,
      origin: 'ai',
      type: 'message.send',
      account: TELEGRAM.id,
      payload: { to: `@${DEWI.username}`, text },
    });
  const sentTexts = () =>
    pages.telegram
      .sent()
      .slice(2)
      .map(({ text }) => text);

  const repeated = send('First');
  commands.repeat(repeated);
  await expect.poll(() => commands.get(repeated)?.ackedAt).not.toBeNull();
  link.cut();
  expect(await commands.outcomeOf(repeated)).toMatchObject({ ok: true });

  // The page keeps the application waiting for its bubble: the message is out, and nobody has been told.
  await pages.telegram.set({ bubble: 'never' });
  const [killed, waiting] = [send('Second'), send('Third')];
  await expect.poll(sentTexts).toEqual(['First', 'Second']);
  await app.kill();
  await pages.telegram.set({ bubble: 'ticks' });
  await app.start();
  expect(await commands.outcomeOf(killed)).toMatchObject({ error: { code: 'interrupted' } });
  expect(await commands.outcomeOf(waiting)).toMatchObject({ ok: true });

  for (const id of [repeated, killed, waiting]) commands.repeat(id);
  await commands.outcomeOf(send('Fourth'));
  expect(sentTexts()).toEqual(['First', 'Second', 'Third', 'Fourth']);
});

test('all of it is on record, without a word of a message or a whole number', async () => {
  const { app } = desk;
  await app.quit();
  const [activity, ledger] = [app.readJson('activity.json'), app.readJson('sendguard.json')];
  expect(activity.entries).toContainEqual(
    expect.objectContaining({ summary: 'Send WhatsApp message to +62 812-••••-003', status: 'succeeded' }),
  );
  expect([ledger.sends[WHATSAPP.id].length, ledger.sends[TELEGRAM.id].length]).toEqual([2, 6]);
  expect(app.log() + JSON.stringify([activity, ledger])).not.toMatch(
    new RegExp(`Glad that|Fits well|On my way|${DEWI.phone}`),
  );
  expect(app.server.faults).toEqual([]);
});
