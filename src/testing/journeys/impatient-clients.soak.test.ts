// Assistants that give up, change their mind, ask again and die at moments of chance. For each message the page, the
// activity log and what the assistant heard agree.
import { setTimeout as pause } from 'node:timers/promises';
import { expect, onTestFinished, test } from 'vitest';
import type { ActivityEntry } from '../../shared/assistant/activity-entry';
import { startAssistedApplication, TELEGRAM, WHATSAPP } from '../desk/assisted-application';
import type { Wire } from '../fixtures/scripted-desktop';
import { CHATS } from '../practice-pages/practice-pages';

const SENDS = 200;
const AT_ONCE = 3;
/**
 * So many in each page make a chat list that is much longer than the window, 200 times 70 or
 * 14,000 pixels, for the sends to be scattered over.
 */
const UNREAD_CHATS = 200;
const LIST_PX = UNREAD_CHATS * 70;
/** WhatsApp's own limits leave room for one send in five. */
const TURNS = [TELEGRAM, WHATSAPP, TELEGRAM, TELEGRAM, TELEGRAM];
const MOODS = ['patient', 'asks again', 'takes back', 'dies'] as const;

test('what goes out is what was told, however the assistants behave', { timeout: 3_600_000 }, async () => {
  const desk = await startAssistedApplication({
    settings: { ai: { sendPerMinute: 60, sendPerHour: 1_000 } },
    environment: { HV_TEST_SENDGUARD_FAST: '1' },
  });
  onTestFinished(desk.stop);
  const { app, pages } = desk;
  await desk.passGate();
  await desk.allow(WHATSAPP);
  await desk.allow(TELEGRAM);
  for (let chat = 1; chat <= UNREAD_CHATS; chat++) {
    await Promise.all([pages.whatsapp, pages.telegram].map((page) => page.deliver(`chat-${chat}`, 'Are you there?')));
  }

  // Keyed by the text, which is unique because it holds the number of the message. The check at
  // the end finds a message by it in the page and in the log.
  const heard = new Map<string, { mood: string; id: string; answer: Wire | 'nothing' }>();
  // How long a send takes: a first guess, then the time of the latest patient one. All senders
  // share it, and it sets how long the impatient ones wait.
  let spanMs = 3_000;
  async function sendOne(count: number) {
    // The remainder is 1 for the counts 1, 6, 11 and so on, so 40 of the 200 messages go to
    // WhatsApp and 160 to Telegram.
    const { id, type } = TURNS[count % TURNS.length]!;
    const page = type === 'whatsapp' ? pages.whatsapp : pages.telegram;
    await page.scrollList(Math.random() * LIST_PX);
    const mood = MOODS[Math.floor(Math.random() * MOODS.length)]!;
    if (type === 'whatsapp') await page.deliver('saved', 'Tell me more'); // the guard wants an answer
    const text = `This is message ${count}.`;
    const input = { account: id, to: type === 'whatsapp' ? `+${CHATS.saved.phone}` : `@${CHATS.saved.username}`, text };
    // Each message has a connection of its own, so an assistant that dies takes no other message
    // with it.
    const assistant = await desk.connectAssistant();
    const client = new AbortController();
    const startedAt = performance.now();
    const ask = (signal?: AbortSignal) => assistant.use('send_message', input, { signal, timeout: 300_000 });

    let answer: Wire | 'nothing' = 'nothing';
    // Never rejects: a call that is taken back or loses its connection leaves the answer at
    // 'nothing'.
    const first = ask(client.signal).then(
      (told) => {
        answer = told;
      },
      () => {},
    );
    if (mood === 'patient') {
      await first;
      spanMs = performance.now() - startedAt;
    } else {
      // With a span of 3,000 ms the limit is 3,600 ms, and the wait is anything below it.
      // Departures so fall before, during and sometimes after the send.
      const patienceMs = Math.random() < 0.25 ? 10 : spanMs * 1.2; // some leave while their call is on its way
      await Promise.race([first, pause(Math.random() * patienceMs)]);
      if (mood === 'dies') await assistant.client.close();
      else client.abort();
      // Settles the call, so that an answer which came just before the departure still counts.
      await first;
    }
    if (mood === 'asks again' && answer === 'nothing') {
      await pause(Math.random() * spanMs);
      // The same text again, though the first call may have sent it already: here a message could
      // go out twice. No signal is passed, so this call is waited for.
      answer = await ask();
    }
    heard.set(text, { mood, id, answer });
    if (mood !== 'dies') await assistant.client.close();
  }
  const counts = Array.from({ length: SENDS }, (_, count) => count);
  // The senders take numbers from one list. Nothing is awaited between looking and taking, so no
  // number is used twice.
  await Promise.all(
    Array.from({ length: AT_ONCE }, async () => {
      for (let next = counts.shift(); next !== undefined; next = counts.shift()) await sendOne(next);
    }),
  );

  // Work may go on after its assistant has left, so the comparison waits until no entry is still
  // received or running.
  const activity = (): ActivityEntry[] => app.readJson('activity.json').entries;
  await expect
    .poll(() => activity().filter(({ status }) => status === 'received' || status === 'running'), { timeout: 120_000 })
    .toEqual([]);
  const { commands } = app.server.server.hub;
  // The text comes from the order that the hub keeps; an entry without one gives undefined and
  // matches no message.
  const textOf = ({ commandId }: ActivityEntry) => (commands.get(commandId)?.order.payload as Wire)?.text;
  const tally: Record<string, number> = {};
  const wrong: unknown[] = [];
  for (const [text, { mood, id, answer }] of heard) {
    const page = id === WHATSAPP.id ? pages.whatsapp : pages.telegram;
    const out = page.sent().filter((sent) => sent.text === text).length;
    const logged = activity().filter((entry) => textOf(entry) === text);
    const wasLogged = logged.some(({ status }) => status === 'succeeded');
    const told = answer === 'nothing' ? 'nothing' : (answer.refusal?.code ?? 'sent');
    // Who heard nothing may be right either way. A refusal with another code has no line here, so
    // it counts as wrong.
    const agrees: Record<string, boolean> = { nothing: true, sent: out === 1, rate_limited: out === 0 };
    // Told 'sent', out once and logged as succeeded agrees. Told 'nothing' and out once, but with
    // no succeeded entry, does not.
    if (out > 1 || wasLogged !== (out === 1) || !agrees[told]) {
      wrong.push({ text, mood, out, told, logged: logged.map(({ status, errorCode }) => errorCode ?? status) });
    }
    const kind = `${mood}: told ${told}, ${out} out`;
    tally[kind] = (tally[kind] ?? 0) + 1;
  }
  console.log(tally);
  expect(wrong).toEqual([]);
  expect(app.server.faults).toEqual([]);
});
