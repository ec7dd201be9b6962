// Sends while the page is switched, reloaded or crashed, or the command cancelled, at a moment of chance.
import { setTimeout as pause } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { telegramAdapter } from '../../main/assistant/automation/telegram/adapter';
import { whatsappAdapter } from '../../main/assistant/automation/whatsapp/adapter';
import { type AutomatedService, startTestAutomation, type TestAutomation } from '../fixtures/test-automation';
import { createChance } from '../practice-pages/model/setup';
import { CHATS } from '../practice-pages/practice-pages';

const SENDS_EACH = 25;
const TARGETS = ['saved', 'unsaved', 'drafted', 'twinA'] as const;
const OTHERS = ['twinB', 'team', 'long'] as const;
const DISTURBANCES = ['switch', 'reload', 'crash', 'cancel'] as const;

let rig: TestAutomation;
beforeAll(async () => {
  rig = await startTestAutomation();
});
afterAll(() => rig?.stop());

const runs = [whatsappAdapter, telegramAdapter].flatMap((adapter) =>
  (['today', 'older'] as const).map((layout) => [adapter.type as AutomatedService, layout, adapter] as const),
);

test.each(runs)('%s, %s: no message goes to another chat, twice, or untold', async (id, layout, adapter) => {
  const page = rig.pages[id];
  const seed = Date.now() % 2 ** 31;
  const chance = createChance(seed);
  const pick = <T>(choices: readonly T[]) => choices[Math.floor(chance() * choices.length)]!;
  const comeBack = () => rig.underHold(id, async () => page.shown());
  await comeBack();
  await page.reset({ layout, delayMs: 60 });

  const sends: Array<{ chat: string; text: string; disturbance: string; outcome: string; fired: boolean }> = [];
  let spanMs = 1_500;
  for (let number = 0; number < SENDS_EACH; number++) {
    const [chat, other, disturbance] = [pick(TARGETS), pick(OTHERS), pick(DISTURBANCES)];
    const text = `Send ${number}\nto ${chat}`;
    const command = new AbortController();
    const disturb = {
      switch: () => void page.switchChat(other).catch(() => {}),
      reload: () => rig.views.pageOf(id).reload(),
      crash: () => rig.views.pageOf(id).endProcess(),
      cancel: () => command.abort(),
    };
    const startMs = Date.now();
    const timer = setTimeout(disturb[disturbance], chance() * spanMs);
    const result = await rig.send(adapter, `+${CHATS[chat].phone}`, text, command.signal);
    clearTimeout(timer);
    if (result.outcome === 'sent') spanMs = Math.min(3_000, Date.now() - startMs);
    sends.push({ ...result, chat, text, disturbance });
    if (disturbance === 'crash') rig.views.manager.reload(id); // or the views would give the page up after a few
    await comeBack();
  }

  await pause(1_000); // for a send that the page finishes late
  const sent = page.sent();
  const outcomes: Record<string, number> = {};
  for (const { outcome } of sends) outcomes[outcome] = (outcomes[outcome] ?? 0) + 1;
  console.log(id, layout, { seed, wentOut: sent.length, outcomes });
  expect(sent.filter((message) => !sends.some(({ text }) => text === message.text))).toEqual([]);
  for (const send of sends) {
    const chats = sent.filter(({ text }) => text === send.text).map(({ chat }) => chat);
    if (chats.length === 0 && send.outcome !== 'sent') continue;
    expect({ ...send, chats }).toEqual({
      ...send,
      chats: [send.chat],
      fired: true,
      outcome: expect.stringMatching(/^(sent|pending)$/),
    });
  }
  expect(sent.length).toBeGreaterThan(0);
});
