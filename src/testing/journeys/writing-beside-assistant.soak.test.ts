// Somebody writes in a chat while an assistant reads and sends in others of the same service.
import assert from 'node:assert/strict';
import { setTimeout as pause } from 'node:timers/promises';
import { onTestFinished, test } from 'vitest';
import { CONSENT_TEXT_VERSIONS } from '../../shared/assistant/automation-policy';
import { WHATSAPP } from '../desk/assisted-application';
import { until } from '../desk/private-desktop';
import { startUnattachedApplication } from '../desk/unattached-application';
import { PRACTICE_SERVICES } from '../practice-pages/practice-by-hand';
import { CHATS, startPracticePages } from '../practice-pages/practice-pages';

const WORDS = 'satu dua tiga empat lima enam tujuh delapan sembilan sepuluh ';
const ROUNDS = 8;
/** In which the assistant takes the page. */
const THOUGHT_MS = 1_500;

test('every letter stands in the chat for which it was typed', async () => {
  const pages = await startPracticePages();
  onTestFinished(pages.stop);
  const { app, ask, click } = await startUnattachedApplication({
    server: 'own',
    services: PRACTICE_SERVICES,
    environment: { ...pages.environment, HV_TEST_SENDGUARD_FAST: '1' },
  });
  onTestFinished(app.stop);
  await ask('account:loginStart');
  await app.server.link();
  const consent = { locale: 'en', textVersion: CONSENT_TEXT_VERSIONS.wa_send_risk, textSha256: 'a'.repeat(64) };
  await ask('sendGuard:consent', WHATSAPP.id, 'wa_send_risk', consent); // first, or the window asks for it
  await ask('services:update', WHATSAPP.id, { ai: { read: true, send: true } });

  const page = pages.whatsapp;
  await page.deliver('drafted', 'Are you there?');
  await page.switchChat('saved');
  await click([900, 760]); // into the message
  const draft = () => page.chat('saved').draft;
  await app.xdotool('type', 'x');
  await until(() => draft().endsWith('x'), 'the cursor in the message');
  await app.xdotool('key', 'BackSpace');
  await until(() => draft() === '', 'an empty message');

  const order = (payload: object) => ({ service: 'whatsapp', account: WHATSAPP.id, payload });
  let isWriting = true;
  const answers: unknown[] = [];
  const assistant = (async () => {
    for (let turn = 0; isWriting; turn++) {
      const isSend = turn % 2 === 1;
      const work = isSend
        ? app.server.command('message.send', order({ to: CHATS.drafted.phone, text: `Answer ${turn}` }))
        : app.server.command('conversation.read', order({ chat: CHATS.drafted.title, limit: 5 }));
      answers.push(await work);
      await pause(3_000);
    }
  })();
  for (let round = 0; round < ROUNDS; round++) {
    await app.xdotool('type', '--delay', 90, WORDS);
    await pause(THOUGHT_MS);
  }
  isWriting = false;
  await assistant;
  const written = () => draft().trim();
  await until(() => written() === WORDS.repeat(ROUNDS).trim(), '', 20_000).catch(() => {});
  assert.equal(written(), WORDS.repeat(ROUNDS).trim(), JSON.stringify(answers));
  assert.deepEqual(
    page.sent().filter(({ text }) => !text.startsWith('Answer')),
    [],
  );
  assert.equal(page.chat('drafted').draft, CHATS.drafted.draft);
}, 600_000);
