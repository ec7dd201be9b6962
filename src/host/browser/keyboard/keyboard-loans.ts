// Lends the keyboard to a page for one step of remote input. The browser gives keys to whichever view has the focus,
// and the focus to whichever view is clicked; so the focus goes there and back, while the person's own input waits.
import type { Page } from '../../api';
import type { ReportError } from '../../events';
import { waitAtMost } from '../../wait-at-most';
import type { PageCursor } from '../page/page-cursor';
import { createSerialQueue } from '../protocol/serial-queue';
import type { ShellPage } from '../target';
import type { OsWindow } from '../window/os-window';
import type { FocusTracker } from './focus-tracker';

export type KeyboardLoans = ReturnType<typeof createKeyboardLoans>;
export type KeyboardLoansDeps = {
  shell: Pick<ShellPage, 'call'>;
  os: Pick<OsWindow, 'state' | 'hasKeyboard' | 'holdInput'>;
  focus: Pick<FocusTracker, 'page' | 'owner' | 'isInWindow' | 'onChanged' | 'settled'>;
  /** The page believes that it has the focus, and so notices no move of it, until `end`. */
  pretendFocus: (page: Page) => Pretence | null;
  /** Null: nobody can tell. */
  hasFocus: (page: Page) => Promise<boolean | null>;
  report: ReportError;
};
export type Pretence = {
  ready: Promise<unknown>;
  end(): void;
  isOn(): boolean;
  cursor: Pick<PageCursor, 'keep' | 'bringForLoan' | 'bringAfterLoan'>;
};

/** A click takes the keyboard when the page gets to it, so the person's keys wait; for a page that hangs, not longer. */
const SEND_LIMIT_MS = 2_000;
const PRETENCE_LIMIT_MS = 1_000;
const CLAIM_LIMIT_MS = 250;
const SHELL_LIMIT_MS = 5_000;
/** A page hears of the focus a little later than the shell page has moved it. */
const SETTLE_MS = 100;

export function createKeyboardLoans({ shell, os, focus, pretendFocus, hasFocus, report }: KeyboardLoansDeps) {
  const queue = createSerialQueue(report);
  /** Between its steps a borrower keeps the pretence: each loss of the focus would close its menus. */
  const borrowers = new Map<Page, Pretence>();
  /** The owner's, who does not notice a loan. */
  const lenders = new Set<Pretence>();
  /** The borrower that could not return it, since the window was minimized. */
  let debtor: Page | null = null;
  const isInFront = () => focus.isInWindow && os.state.state !== 'minimized';

  const inTurn = <T>(job: () => T | Promise<T>) =>
    new Promise<T>((resolve, reject) => queue.push(() => (async () => job())().then(resolve, reject)));

  function pretendFor(page: Page): Pretence | null {
    const known = borrowers.get(page);
    const pretence = known?.isOn() ? known : pretendFocus(page);
    if (pretence) borrowers.set(page, pretence);
    return pretence;
  }

  /** The check after each loan: a click of the borrower can take the focus once more, after its answer. */
  async function stopLending(lender: Pretence, borrower: Page) {
    lenders.delete(lender);
    lender.end();
    const { owner } = focus;
    const isOver = () => lenders.size === 0 && focus.owner === owner && isInFront();
    if (!owner || !isOver()) return;
    const hasKeyboard = await answerWithin(CLAIM_LIMIT_MS, hasFocus(owner));
    if (hasKeyboard === false && isOver()) await giveBack(borrower);
  }

  async function callShell(name: string, ...words: unknown[]): Promise<boolean> {
    const call = shell.call<unknown>(name, ...words).then((answer) => answer === true);
    return (await answerWithin(SHELL_LIMIT_MS, call)) === true;
  }

  /** Do the person's keys come here? While the focus is being returned none of the pages may own up to it. */
  const hasKeyboard = async () => (await os.hasKeyboard().catch(report)) ?? isInFront();

  async function giveBack(borrower: Page) {
    // In a minimized window the owner would take its return for the person's: see minimized-painting.ts.
    debtor = os.state.state === 'minimized' ? borrower : null;
    await callShell('returnFocus', borrower.id, debtor ? null : (focus.owner?.id ?? null));
  }

  /** Answers when the focus is back; what was sent may be under way for longer. */
  async function borrow(page: Page, send: () => Promise<boolean>): Promise<{ sent: Promise<boolean> }> {
    const isTyping = await hasKeyboard();
    await focus.settled();
    const { owner } = focus;
    if (page.isFocused && page === owner) return { sent: send() };
    const isInMenu = focus.page === null && os.state.isFocused;
    const lender = isTyping && owner && !isInMenu ? pretendFocus(owner) : null;
    if (lender) lenders.add(lender);
    const borrower = pretendFor(page);
    await waitAtMost(PRETENCE_LIMIT_MS, Promise.allSettled([lender?.ready, borrower?.ready]));
    const letGo = isTyping ? await os.holdInput().catch(report) : null;
    try {
      await Promise.all([lender?.cursor.keep(), borrower?.cursor.keep()]);
      if (!(await callShell('lendFocus', page.id))) return { sent: Promise.resolve(false) };
      await borrower?.cursor.bringForLoan();
      const sent = send();
      const isLate = (await answerWithin(SEND_LIMIT_MS, sent)) === null;
      // Its click still takes the focus some time.
      if (isLate) sent.then(() => inTurn(() => borrow(page, async () => true))).catch(() => {});
      return { sent };
    } finally {
      await giveBack(page);
      await lender?.cursor.bringAfterLoan();
      letGo?.();
      if (lender) setTimeout(() => inTurn(() => stopLending(lender, page)).catch(report), SETTLE_MS).unref();
    }
  }

  focus.onChanged(() => {
    const owing = debtor;
    if (owing && isInFront()) queue.push(() => giveBack(owing));
    // A page that pretends does not tell when its script has taken the focus: then nobody seems to have it.
    for (const [page, { isOn }] of borrowers) {
      queue.push(async () => {
        await focus.settled(); // a move that is under way would begin again with each return
        if (isOn() && focus.page === null) await giveBack(page);
      });
    }
  });

  return Object.freeze({
    /** `send` is called while the page has the keyboard. False: the page cannot have it now. */
    lend: async (page: Page, send: () => Promise<boolean>) => (await inTurn(() => borrow(page, send))).sent,
    /** For all else that moves the focus or counts on it. Without a loan, at once. */
    afterLoans: (job: () => void | Promise<void>) => queue.push(job),
    end(page: Page) {
      queue.push(() => {
        borrowers.get(page)?.end();
        borrowers.delete(page);
      });
    },
  });
}

/** Null: not in time. A failure counts as no. */
async function answerWithin(limitMs: number, work: Promise<boolean | null>): Promise<boolean | null> {
  let answer: boolean | null = null;
  const answered = work
    .catch(() => false)
    .then((given) => {
      answer = given;
    });
  await waitAtMost(limitMs, answered);
  return answer;
}
