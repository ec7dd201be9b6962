// How long paced typing takes in a hidden page, beside the time that was planned for it.
import { createComposerPort } from '../../main/assistant/automation/composer/port';
import { typeText } from '../../main/assistant/automation/composer/typing';
import { WHATSAPP_AGENT } from '../../main/assistant/automation/whatsapp/agent';
import { startTestAutomation } from '../fixtures/test-automation';
import { type Figure, median } from './figure';

/**
 * Types one text into three chats of the test page through typeText and sets the median against
 * the planned time. The sentence has 26 characters with its space, so 8 of them make 208, cut to
 * 200. Even at 10 characters a second they would need 20 seconds, so the plan is the cap of 8.
 */
const TEXT = 'Thank you for your order. '.repeat(8).slice(0, 200);
/** So many characters always take the cap. */
const PACE = { cpsMin: 6, cpsMax: 10, maxMs: 8_000, scale: 1 };

export async function measure(): Promise<Figure[]> {
  const rig = await startTestAutomation();
  try {
    const timesMs = await rig.underHold('whatsapp', async (driver, context) => {
      const times: number[] = [];
      for (const chat of ['saved', 'unsaved', 'long']) {
        await rig.pages.whatsapp.switchChat(chat);
        // Taken after the switch of chats, which is not part of the typing.
        const startMs = performance.now();
        await typeText(createComposerPort({ driver, agent: WHATSAPP_AGENT, identity: {} }, context), TEXT, {
          pace: PACE,
        });
        times.push(performance.now() - startMs);
      }
      return times;
    });
    const name = 'typing 200 characters, hidden';
    return [
      {
        name,
        unit: 'ms',
        ours: median(timesMs),
        browsers: PACE.maxMs,
        besideName: 'planned',
        aim: 'at most 1.25 times',
      },
    ];
  } finally {
    await rig.stop();
  }
}
