// What the browser lets nobody change but its own settings page. That page needs a window of its own, which stays out of
// sight and lives for a moment.
import { setTimeout as pause } from 'node:timers/promises';
import type { Engine } from '../engine';

/** The browser's other pages are closed as soon as they open. */
export const SETTINGS_PAGE = 'chrome://settings/languages';

const TRIES = 250;
const PAUSE_MS = 20;

export type SettingsDeps = {
  engine: Pick<Engine, 'protocol'>;
  /** Keeps the browser's next window out of sight, until the answer is called. */
  hideNextWindow: () => Promise<() => Promise<void>>;
};

/** Settles once `expression` has run there. */
export async function changeBrowserSettings({ engine, hideNextWindow }: SettingsDeps, expression: string) {
  const { protocol } = engine;
  const { root } = protocol;
  const letGo = await hideNextWindow();
  const window = { newWindow: true, background: true, windowState: 'minimized' } as const;
  let targetId = '';
  try {
    ({ targetId } = await root.send('Target.createTarget', { url: SETTINGS_PAGE, ...window }));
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
    if (targetId) root.send('Target.closeTarget', { targetId });
    await letGo();
  }
}
