// Something goes away while the assistant types over a draft: the person finds their own words again, without a start of
// the application where it still runs.
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { type AssistedApplication, startAssistedApplication, WHATSAPP } from '../desk/assisted-application';
import { until } from '../desk/private-desktop';
import type { Wire } from '../fixtures/scripted-desktop';
import { CHATS, type PracticePage } from '../practice-pages/practice-pages';

let desk: AssistedApplication;
let page: PracticePage;
let sending: Promise<Wire>;
/**
 * Reads the page at each call, since the draft changes while the assistant types.
 */
const draft = () => page.chat('drafted').draft;

beforeAll(async () => {
  desk = await startAssistedApplication();
  page = desk.pages.whatsapp;
  await desk.passGate();
  await desk.allow(WHATSAPP);
});
afterAll(() => desk?.stop());

// Each test begins in the middle of the typing: three times 53 characters leave time to interrupt
// it.
beforeEach(async () => {
  await page.reset();
  await page.deliver('drafted', 'Are you there?');
  const payload = { to: CHATS.drafted.phone, text: 'This message is long enough to be typed for a while. '.repeat(3) };
  const order = { service: 'whatsapp', account: WHATSAPP.id, payload };
  // Not awaited here: the test interrupts the command first and then looks at its result.
  sending = desk.app.server.command('message.send', order);
  await until(() => draft().startsWith('This'), 'the first letters', 60_000);
});
// After each interruption the old draft must be back, with nothing sent and no misstep on the
// page.
afterEach(async () => {
  await expect.poll(draft, { timeout: 90_000 }).toBe(CHATS.drafted.draft);
  expect([page.sent(), page.missteps()]).toEqual([[], []]);
});

test('the page loads anew', async () => {
  await page.reload();
  expect(await sending).toMatchObject({ error: { code: 'not_sent' } });
});

test('the service is signed out, and in again', async () => {
  await page.signOut();
  expect(await sending).toMatchObject({ error: { code: 'not_sent' } });
  // The draft is looked for only after this, in a page that is signed in.
  await page.signIn();
});

test('everything dies', async () => {
  await desk.app.kill();
  // The kill leaves the assistant's words in the page, so only the next start can bring back the
  // draft.
  expect(draft()).not.toBe(CHATS.drafted.draft);
  await desk.app.start();
  expect(await sending).toMatchObject({ error: { code: 'interrupted' } });
});
