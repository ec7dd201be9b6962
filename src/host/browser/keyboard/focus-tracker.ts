// Who has the keyboard. The focus moves between the views and the page around them in several steps, which each of them
// reports for itself; only when it stays away is the window really left.
import type { Page } from '../../api';
import { waitAtMost } from '../../desktop/wait-at-most';
import { createEventSource, type ReportError } from '../../events';

export type FocusTracker = ReturnType<typeof createFocusTracker>;
/** Takes the focus again if the page has it, and otherwise does nothing. */
export type ReclaimFocus = () => Promise<unknown>;

const MOVE_MS = 60;
const ANSWER_LIMIT_MS = 250;

export function createFocusTracker(report: ReportError) {
  const changed = createEventSource<boolean>(report);
  let page: Page | null = null;
  const recent = new Map<Page, ReclaimFocus>(); // the latest last
  let isShellFocused = false;
  let told: { hasFocus: boolean; page: Page | null } = { hasFocus: false, page: null };
  let latestMove = 0;
  let settled = Promise.resolve();

  function tell() {
    const hasFocus = isShellFocused || page !== null;
    if (told.hasFocus === hasFocus && told.page === page) return;
    told = { hasFocus, page };
    changed.emit(hasFocus);
  }

  function update() {
    const move = ++latestMove;
    if (isShellFocused || page !== null) tell();
    if (page === null) settled = findOwner(move);
  }

  /** A busy page can report its turn only after the next one has begun, and that one then seems to have lost the focus. */
  async function findOwner(move: number): Promise<void> {
    await new Promise<void>((resolve) => setTimeout(resolve, MOVE_MS).unref());
    if (move === latestMove) {
      const answers = [...recent.values()].map((reclaim) => reclaim());
      await waitAtMost(ANSWER_LIMIT_MS, Promise.allSettled(answers));
    }
    if (move === latestMove) tell();
    else if (page === null) await settled;
  }

  function leave(left: Page) {
    if (page !== left) return;
    page = null;
    update();
  }

  function forget(gone: Page) {
    recent.delete(gone);
    leave(gone);
  }

  return Object.freeze({
    /** The focus moved; the event says whether the window still has it, in whatever part of it. */
    onChanged: changed.listen,
    get page() {
      return page;
    },
    /** Who had it last and still lives, also while the window is left. */
    get lastPage() {
      return [...recent.keys()].at(-1) ?? null;
    },
    get isInWindow() {
      return isShellFocused || page !== null;
    },
    /** Once it is clear who has it after its last move. */
    settled: async () => {
      if (page === null) await settled;
    },
    isFocused: (asked: Page) => page === asked,
    take(next: Page, reclaim: ReclaimFocus) {
      page = next;
      if (!recent.delete(next)) next.onDestroyed(() => forget(next));
      recent.set(next, reclaim);
      update();
    },
    leave,
    setShellFocused(on: boolean) {
      isShellFocused = on;
      update();
    },
  });
}
