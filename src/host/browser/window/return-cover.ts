// The browser draws nothing in a window that nobody sees, and begins with its last frame when the window comes back. If
// something was hidden meanwhile, that frame still shows it. So a plain colour lies over the window until it is drawn anew.
import { waitAtMost } from '../../wait-at-most';
import type { HostPage } from '../page/page';
import type { ShellPage } from '../target';
import type { OsWindow } from './os-window';

export type ReturnCoverDeps = {
  os: Pick<OsWindow, 'isSeen' | 'cover' | 'whenRestored'>;
  shell: Pick<ShellPage, 'call'>;
};

/** A page that hangs draws nothing. */
const DRAWING_LIMIT_MS = 5_000;
/** The browser begins a frame only when the one before the last is on the screen. */
const FRAMES_TO_THE_SCREEN = 3;

export function createReturnCover({ os, shell }: ReturnCoverDeps) {
  let isCovered = false;

  async function draw(page: Pick<HostPage, 'whenDrawn'>) {
    await page.whenDrawn();
    for (let frame = 0; frame < FRAMES_TO_THE_SCREEN; frame++) await shell.call('waitForFrame');
  }

  /** `page` fills the window, which may be in sight. */
  return async function coverUntilDrawn(page: Pick<HostPage, 'whenDrawn'>) {
    if (isCovered || (await os.isSeen())) return;
    isCovered = true;
    let uncover = () => {};
    try {
      uncover = await os.cover();
      await os.whenRestored();
      await shell.call('waitForFrame'); // there is none before it is back
      const drawn = draw(page).catch(() => {}); // its document may go meanwhile
      await waitAtMost(DRAWING_LIMIT_MS, drawn);
    } finally {
      uncover();
      isCovered = false;
    }
  };
}
