// Lends the keyboard to a page for one step of remote input. The browser gives keys to whichever view has the focus,
// and the focus to whichever view is clicked; so the focus goes there and back, while the person's own input waits.
import type { Page } from '../api';
import { waitAtMost } from '../desktop/wait-at-most';
import type { ReportError } from '../events';
import type { FocusTracker } from './focus-tracker';
import type { OsWindow } from './os-window';
import { createSerialQueue } from './serial-queue';
import type { ShellPage } from './target';

export type KeyboardLoans = ReturnType<typeof createKeyboardLoans>;
export type KeyboardLoansDeps = {
  shell: Pick<ShellPage, 'call'>;
  os: Pick<OsWindow, 'state'>;
  focus: Pick<FocusTracker, 'page' | 'lastPage' | 'isInWindow' | 'onChanged'>;
  /** The desktop keeps the person's keys and clicks, in their order, until the answer is called. */
  holdLocalInput: () => Promise<() => void>;
  /** The page believes that it has the focus, and so notices no move of it, until `end`. */
  pretendFocus: (page: Page) => Pretence | null;
  report: ReportError;
};
export type Pretence = { ready: Promise<unknown>; end(): void; isOn(): boolean };

/** No page that is busy keeps the person waiting for longer. */
const PAGE_LIMIT_MS = 250;
const SHELL_LIMIT_MS = 1_000;
/** A page hears of the focus a little later than the shell page has moved it. */
const SETTLE_MS = 100;

export function createKeyboardLoans({ shell, os, focus, holdLocalInput, pretendFocus, report }: KeyboardLoansDeps) {
  const queue = createSerialQueue(report);
  /** Between its steps a borrower keeps the pretence: each loss of the focus would close its menus. */
  const borrowers = new Map<Page, Pretence>();
  let isOwed = false;
  const isInFront = () => focus.isInWindow && os.state.state !== 'minimized';

  const inTurn = <T>(job: () => T | Promise<T>) =>
    new Promise<T>((resolve, reject) => queue.push(() => (async () => job())().then(resolve, reject)));

  function pretendFor(page: Page): Pretence | null {
    const known = borrowers.get(page);
    const pretence = known?.isOn() ? known : pretendFocus(page);
    if (pretence) borrowers.set(page, pretence);
    return pretence;
  }

  async function callShell(name: string, ...words: unknown[]): Promise<boolean> {
    const call = shell.call<unknown>(name, ...words).then((answer) => answer === true);
    return (await answerWithin(SHELL_LIMIT_MS, call)) === true;
  }

  async function giveBack(page: Page) {
    // In a minimized window the owner would take its return for the person's: see minimized-painting.ts.
    isOwed = os.state.state === 'minimized';
    await callShell('returnFocus', page.id, isOwed ? null : (focus.lastPage?.id ?? null));
  }

  /** Answers when the focus is back; what was sent may be under way for longer. */
  async function borrow(page: Page, send: () => Promise<boolean>): Promise<{ sent: Promise<boolean> }> {
    if (page.isFocused) return { sent: send() };
    const lender = isInFront() && focus.page ? pretendFocus(focus.page) : null;
    await waitAtMost(PAGE_LIMIT_MS, Promise.allSettled([lender?.ready, pretendFor(page)?.ready]));
    const letGo = isInFront() ? await holdLocalInput() : null;
    try {
      if (!(await callShell('lendFocus', page.id))) return { sent: Promise.resolve(false) };
      const sent = send();
      const isLate = (await answerWithin(PAGE_LIMIT_MS, sent)) === null;
      // A click takes the focus only when the page gets to it.
      if (isLate) sent.then(() => inTurn(() => borrow(page, async () => true))).catch(() => {});
      return { sent };
    } finally {
      await giveBack(page);
      letGo?.();
      if (lender) setTimeout(lender.end, SETTLE_MS).unref();
    }
  }

  focus.onChanged(() => {
    if (isOwed && isInFront()) {
      isOwed = false;
      focus.lastPage?.focus();
    }
    // A page that pretends does not tell when its script has taken the focus: then nobody seems to have it.
    for (const [page, { isOn }] of borrowers) {
      queue.push(async () => {
        if (isOn() && focus.page === null) await giveBack(page);
      });
    }
  });

  return Object.freeze({
    /** `send` is called while the page has the keyboard. False: a menu or a box of the window has it, and keeps it. */
    lend: async (page: Page, send: () => Promise<boolean>) => (await inTurn(() => borrow(page, send))).sent,
    /** For all else that moves the focus or counts on it. Without a loan, at once. */
    afterLoans: (job: () => void) => queue.push(job),
    end(page: Page) {
      queue.push(() => {
        borrowers.get(page)?.end();
        borrowers.delete(page);
      });
    },
  });
}

/** Null: not in time. A failure counts as no. */
async function answerWithin(limitMs: number, work: Promise<boolean>): Promise<boolean | null> {
  let answer: boolean | null = null;
  const answered = work
    .catch(() => false)
    .then((given) => {
      answer = given;
    });
  await waitAtMost(limitMs, answered);
  return answer;
}
