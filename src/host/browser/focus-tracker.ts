// Who has the keyboard. The focus moves between the views and the page around them in several steps, which each of them
// reports for itself; only when it stays away is the window really left.
import type { Page } from '../api';
import { createEventSource, type ReportError } from '../events';

export type FocusTracker = ReturnType<typeof createFocusTracker>;

const MOVE_MS = 60;

export function createFocusTracker(report: ReportError) {
  const changed = createEventSource<boolean>(report);
  let page: Page | null = null;
  const recent: Page[] = []; // the latest last
  let isShellFocused = false;
  let told: { hasFocus: boolean; page: Page | null } = { hasFocus: false, page: null };
  let timer: NodeJS.Timeout | undefined;

  function update() {
    clearTimeout(timer);
    const next = isShellFocused || page !== null;
    const settle = () => {
      if (told.hasFocus === next && told.page === page) return;
      told = { hasFocus: next, page };
      changed.emit(next);
    };
    if (next) settle();
    else timer = setTimeout(settle, MOVE_MS).unref();
  }

  function leave(left: Page) {
    if (page !== left) return;
    page = null;
    update();
  }

  function forget(gone: Page) {
    recent.splice(recent.indexOf(gone), 1);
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
      return recent.at(-1) ?? null;
    },
    get isInWindow() {
      return isShellFocused || page !== null;
    },
    isFocused: (asked: Page) => page === asked,
    take(next: Page) {
      page = next;
      const known = recent.indexOf(next);
      if (known >= 0) recent.splice(known, 1);
      else next.onDestroyed(() => forget(next));
      recent.push(next);
      update();
    },
    leave,
    setShellFocused(on: boolean) {
      isShellFocused = on;
      update();
    },
  });
}
