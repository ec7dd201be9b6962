// An assistant that loses patience or changes its mind: its message goes out once, or not at all.
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import type { ActivityEntry } from '../../shared/assistant/activity-entry';
import { type AssistedApplication, startAssistedApplication, WHATSAPP } from '../desk/assisted-application';
import type { TestAssistant } from '../fixtures/test-assistant';
import { CHATS, type PracticePage } from '../practice-pages/practice-pages';

let desk: AssistedApplication;
let assistant: TestAssistant;
let page: PracticePage;
beforeAll(async () => {
  desk = await startAssistedApplication({ environment: { HV_TEST_SENDGUARD_FAST: '1' } });
  page = desk.pages.whatsapp;
  await desk.passGate();
  await desk.allow(WHATSAPP);
  assistant = await desk.connectAssistant();
});
afterAll(() => desk?.stop());
beforeEach(async () => {
  await page.reset({ bubble: 'late' }); // so there is time between a message's leaving and its answer
  await page.deliver('saved', 'Are you there?');
});

const texts = () => page.sent().map(({ text }) => text);
const isOut = (text: string) => expect.poll(texts, { timeout: 60_000 }).toContain(text);
const underWay = () =>
  desk.app.readJson('activity.json').entries.filter(({ status }: ActivityEntry) => /received|running/.test(status));

function send(text: string) {
  const client = new AbortController();
  const input = { account: WHATSAPP.id, to: `+${CHATS.saved.phone}`, text };
  const answer = assistant.use('send_message', input, { signal: client.signal, timeout: 120_000 }).catch(() => 'left');
  return { answer, leave: () => client.abort() };
}

test('who gave up too early and asks again with the same words hears of the first message', async () => {
  const first = send('Are you open on Sunday?');
  await isOut('Are you open on Sunday?');
  first.leave();
  expect(await first.answer).toBe('left');
  expect(await send('Are you open on Sunday?').answer).toMatchObject({ status: 'sent', duplicate: true });
  expect(texts()).toEqual(['Are you open on Sunday?']);
});

test('a message that is taken back while it waits behind another is not sent', async () => {
  const first = send('One');
  await isOut('One');
  const second = send('Two');
  await expect.poll(underWay).toHaveLength(2);
  second.leave();
  expect(await first.answer).toMatchObject({ status: 'sent' });
  expect(await send('Three').answer).toMatchObject({ status: 'sent' });
  expect(texts()).toEqual(['One', 'Three']);
});

test('a message that the user approves goes out without its sender, who gets no second card for it', async () => {
  const { ui } = desk.app;
  await ui.evaluate(`hv.invoke('sendGuard:setOptions', '${WHATSAPP.id}', { approve: true })`);
  const card = ui.getByRole('region', { name: 'Send approval' });
  const first = send('It is ready.');
  await card.waitFor();
  first.leave();
  await card.getByText('The assistant no longer waits').waitFor();
  await card.getByRole('button', { name: 'Send', exact: true }).click();
  await isOut('It is ready.');
  expect(await send('It is ready.').answer).toMatchObject({ status: 'sent', duplicate: true });
  expect([texts(), await card.count()]).toEqual([['It is ready.'], 0]);
});
