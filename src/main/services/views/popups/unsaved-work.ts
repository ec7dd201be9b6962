// The close button of a popup asks its page first, and the person when the page has unsaved work. Only the button does:
// no page can hold its popup open against the application.
import type { Dialogs } from '../../../../host/api';
import { isWorkGivenUp, unsavedBox } from '../dialogs/unsaved-box';
import type { Popup } from '../service-view';
import type { ViewsDeps } from '../views-deps';

export type UnsavedWorkDeps = Pick<ViewsDeps, 'timers' | 'lang' | 'log'> & { dialogs: Pick<Dialogs, 'messageBox'> };

/** A page that hangs has no say. */
const ANSWER_LIMIT_MS = 3_000;

export function guardUnsavedWork({ window, page }: Popup, { dialogs, timers, lang, log }: UnsavedWorkDeps) {
  let endWait = () => {};
  let question: AbortController | null = null;

  async function askPerson() {
    question = new AbortController();
    const box = { ...unsavedBox(lang(), 'close'), title: window.title, signal: question.signal };
    try {
      if (isWorkGivenUp(await dialogs.messageBox(box, window))) window.destroy();
    } finally {
      question = null;
    }
  }

  window.closing(() => {
    if (question) return false;
    endWait();
    endWait = timers.after(ANSWER_LIMIT_MS, () => window.destroy());
    page.close({ askPage: true }); // the window goes with its page
    return false;
  });
  page.mayStay(() => {
    endWait();
    if (!question) askPerson().catch((error) => log.warn('dialog tutup popup gagal', { err: error }));
    return true;
  });
  window.onHidden(() => question?.abort()); // the box would tell what a lock hides
  window.onClosed(() => {
    endWait();
    question?.abort();
  });
}
