// For a window of the browser that lives only for a moment: neither the screen nor the taskbar shows it.
import { setTimeout as pause } from 'node:timers/promises';
import { waitAtMost } from '../../wait-at-most';
import type { XWindow } from '../../x11-link';
import { X11 } from './x11';

const OPENING_LIMIT_MS = 5_000;
const CLOSING_TRIES = 100;
const PAUSE_MS = 50;

/** Holds back the program's next window. Call the answer once that was told to close. */
export async function hideNextWindow(environment: NodeJS.ProcessEnv, processId: number) {
  const x11 = new X11({ environment }); // a display shows what was held back as soon as its connection ends
  const { held } = await x11.holdNextWindow(processId);
  const isOpen = (window: XWindow) =>
    x11.isMapped(window).then(
      () => true,
      () => false, // the display no longer knows it
    );
  return async () => {
    const closed = held.then(async (window) => {
      for (let tries = 0; tries < CLOSING_TRIES && (await isOpen(window)); tries++)
        await pause(PAUSE_MS, undefined, { ref: false });
    });
    await waitAtMost(OPENING_LIMIT_MS, closed).catch(() => {});
    x11.close();
  };
}
