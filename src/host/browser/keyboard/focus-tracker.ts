// Whose the keyboard is, and who has the focus. The focus moves between the views and the page around them in several
// steps, which each of them reports for itself; only when it stays away is the window really left.
import type { Page } from '../../api';
import { createEventSource, type ReportError } from '../../events';
import { waitAtMost } from '../../wait-at-most';

export type FocusTracker = ReturnType<typeof createFocusTracker>;
/** Takes the focus again if the page has it, and otherwise does nothing. */
export type ReclaimFocus = () => Promise<unknown>;

const MOVE_MS = 60;
const ANSWER_LIMIT_MS = 250;

export function createFocusTracker(report: ReportError) {
  const changed = createEventSource<boolean>(report);
  let page: Page | null = null;
  let owner: { page: Page; reclaim: ReclaimFocus } | null = null;
  let isShellFocused = false;
  /** The desktop says so. A page can get the focus also while another program is in front: it has it there, but no key. */
  let isActive = true;
  let told: { hasFocus: boolean; page: Page | null } = { hasFocus: false, page: null };
  let latestMove = 0;
  let settled = Promise.resolve();

  const isInWindow = () => isActive && (isShellFocused || page !== null);

  function tell() {
    const hasFocus = isInWindow();
    if (told.hasFocus === hasFocus && told.page === page) return;
    told = { hasFocus, page };
    changed.emit(hasFocus);
  }

  function update() {
    const move = ++latestMove;
    if (isShellFocused || page !== null) tell();
    if (page === null) settled = askOwner(move);
  }

  /** A busy page can report its turn only after the next one has begun, and that one then seems to have lost the focus. */
  async function askOwner(move: number): Promise<void> {
    await new Promise<void>((resolve) => setTimeout(resolve, MOVE_MS).unref());
    if (move === latestMove && owner) await waitAtMost(ANSWER_LIMIT_MS, owner.reclaim());
    if (move === latestMove) tell();
    else if (page === null) await settled;
  }

  return Object.freeze({
    /** The focus moved; the event says whether the window still has it, in whatever part of it. */
    onChanged: changed.listen,
    get page() {
      return page;
    },
    /** Whom the person's keys are for, also while the window is left. */
    get owner() {
      return owner && !owner.page.isDestroyed ? owner.page : null;
    },
    get isInWindow() {
      return isInWindow();
    },
    /** Once it is clear who has it after its last move. */
    settled: async () => {
      if (page === null) await settled;
    },
    isFocused: (asked: Page) => page === asked,
    /** The core says so, or the person has clicked there. */
    setOwner(next: Page, reclaim: ReclaimFocus) {
      owner = { page: next, reclaim };
    },
    take(next: Page) {
      page = next;
      update();
    },
    leave(left: Page) {
      if (page !== left) return;
      page = null;
      update();
    },
    setShellFocused(on: boolean) {
      isShellFocused = on;
      update();
    },
    setActive(on: boolean) {
      isActive = on;
      tell();
    },
  });
}
