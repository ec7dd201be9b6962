// Closing the window ends the application where there is no tray. A page with unsaved work then has a say, as it has
// before its own window closes.
import type { Dialogs, Window } from '../../../host/api';
import type { Lang } from '../../../shared/base/language';
import { t } from '../../base/texts/texts';
import { withTimeLimit } from '../../base/timing/time-limit';
import type { Timers } from '../../base/timing/timers';
import type { ViewManager } from '../../services/views/manager/view-manager';

export type QuitByClosingDeps = {
  views: Pick<ViewManager, 'anyPageHoldsUnload'>;
  messageBox: Dialogs['messageBox'];
  window: () => Window | null;
  lang: () => Lang;
  timers: Timers;
  quit: () => void;
};

/** A page that hangs may hold something, too. */
const PAGES_LIMIT_MS = 3_000;
const CLOSE = 0;
const KEEP_OPEN = 1;

export function createQuitByClosing({ views, messageBox, window, lang, timers, quit }: QuitByClosingDeps) {
  let isAsking = false;

  async function mayClose(): Promise<boolean> {
    const holdsWork = await withTimeLimit(timers, PAGES_LIMIT_MS, views.anyPageHoldsUnload(), () => true);
    if (!holdsWork) return true;
    const say = (key: 'closeQuestion' | 'closeDetail' | 'close' | 'keepOpen') => t(lang(), `popup.${key}`);
    const box = {
      type: 'question',
      message: say('closeQuestion'),
      detail: say('closeDetail'),
      buttons: [say('close'), say('keepOpen')],
      defaultButton: KEEP_OPEN,
      cancelButton: KEEP_OPEN,
    } as const;
    return (await messageBox(box, window() ?? undefined))?.button === CLOSE;
  }

  return async (): Promise<void> => {
    if (isAsking) return;
    isAsking = true;
    const isWanted = await mayClose().catch(() => true); // a question that breaks keeps nobody here
    isAsking = false;
    if (isWanted) quit();
  };
}
