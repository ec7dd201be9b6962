// The application is killed at random moments while it sends: no message goes out twice, and none unrecorded.
import { setTimeout as sleep } from 'node:timers/promises';
import { expect, onTestFinished, test } from 'vitest';
import { textDigest } from '../../main/assistant/send-guard/ledger/digests';
import { startAssistedApplication, TELEGRAM, WHATSAPP } from '../desk/assisted-application';
import { CHATS } from '../practice-pages/practice-pages';

const SENDS = 100;
/** WhatsApp's own limits leave room for one send in five. */
const TURNS = [TELEGRAM, WHATSAPP, TELEGRAM, TELEGRAM, TELEGRAM];

test('a hundred sends, with a kill in each', { timeout: 3_600_000 }, async () => {
  const desk = await startAssistedApplication({
    settings: { ai: { sendPerMinute: 60, sendPerHour: 1_000 } },
    environment: { HV_TEST_SENDGUARD_FAST: '1' },
  });
  onTestFinished(desk.stop);
  const { app, pages } = desk;
  await desk.passGate();
  await desk.switchWebControlOn();
  await desk.allow(WHATSAPP);
  await desk.allow(TELEGRAM);
  const { commands } = app.server.server.hub;
  const deviceId = (await app.server.link()).device.id;

  const outcomes = new Map<string, string>();
  let msUntilOut = 0;
  for (let count = 0; count < SENDS; count++) {
    const { id, type } = TURNS[count % TURNS.length]!;
    await pages.whatsapp.deliver('saved', 'Tell me more'); // or the guard would stop writing to somebody who is silent
    const text = `This is message ${count}.`;
    const to = type === 'whatsapp' ? CHATS.saved.phone : `@${CHATS.saved.username}`;
    const order = { deviceId, origin: 'web', type: 'message.send', account: id, payload: { to, text } } as const;
    const givenAt = performance.now();
    const answered = commands
      .outcomeOf(commands.give(order))
      .then((outcome) => outcomes.set(text, outcome.ok ? 'sent' : outcome.error.code));

    // Chance seldom hits the moment between a message's leaving and its answer: every third kill aims at it.
    if (count % 3 === 0) {
      while (!outcomes.has(text) && !pages[type].sent().some((sent) => sent.text === text)) await sleep(5);
      msUntilOut = performance.now() - givenAt;
    } else await Promise.race([answered, sleep(Math.random() * msUntilOut * 1.3)]);
    await app.kill();
    await app.start();
    await answered;
  }
  await app.quit();

  const ledger = app.readJson('sendguard.json');
  const out = TURNS.slice(0, 2).flatMap(({ id, type }) => pages[type].sent().map(({ text }) => ({ id, text })));
  const isRecorded = ({ id, text }: (typeof out)[number]) =>
    ledger.sends[id].some((send: { text: string }) => send.text === textDigest(ledger.key, text));
  const texts = out.map(({ text }) => text);
  const tally: Record<string, number> = {};
  for (const [text, outcome] of outcomes) {
    const kind = `${outcome}, ${texts.includes(text) ? 'out' : 'not out'}`;
    tally[kind] = (tally[kind] ?? 0) + 1;
  }
  console.log(tally);

  expect(texts).toEqual([...new Set(texts)]);
  expect(out.filter((message) => !isRecorded(message))).toEqual([]);
  // Nothing half typed went out, nothing refused, and nothing was called sent that was not.
  expect(
    texts.filter((text) => !['sent', 'interrupted', 'failed', 'timeout'].includes(outcomes.get(text) ?? '')),
  ).toEqual([]);
  expect(tally['sent, not out']).toBeUndefined();
  expect(tally['interrupted, out']).toBeGreaterThan(SENDS / 10);
  expect(tally['interrupted, not out']).toBeGreaterThan(SENDS / 10);
  expect(app.server.faults).toEqual([]);
});
