// What the browser lets nobody change but its own settings page. That page needs a window of its own, which stays out of
// sight and lives for a moment.
import { setTimeout as pause } from 'node:timers/promises';
import type { Engine } from '../engine';

/** The browser's other pages are closed as soon as they open. */
export const SETTINGS_PAGE = 'chrome://settings/languages';

const TRIES = 250;
const PAUSE_MS = 20;

/** Settles once `expression` has run there. */
export async function changeBrowserSettings({ protocol }: Pick<Engine, 'protocol'>, expression: string) {
  const { root } = protocol;
  const window = { newWindow: true, background: true, windowState: 'minimized' } as const;
  const { targetId } = await root.send('Target.createTarget', { url: SETTINGS_PAGE, ...window });
  try {
    const page = await protocol.attach(targetId, 'other');
    for (let tries = 0; tries < TRIES; tries++) {
      const question = { expression: 'Boolean(chrome.settingsPrivate && chrome.languageSettingsPrivate)' };
      if ((await page.send('Runtime.evaluate', question)).result.value === true) {
        const { exceptionDetails } = await page.send('Runtime.evaluate', { expression, awaitPromise: true });
        if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
        return;
      }
      await pause(PAUSE_MS, undefined, { ref: false });
    }
    throw new Error("the browser's settings page does not open");
  } finally {
    root.send('Target.closeTarget', { targetId });
  }
}
