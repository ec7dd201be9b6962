// Keeps the keyboard with the page that the person sees. Hidden service pages go on running and may try to take it.
import type { Page } from '../../../../host/api';
import { createQuietLog } from '../../../base/limits/quiet-log';
import type { ServiceView } from '../service-view';
import { isInFront, isShown, liveWindow, livingView, type Stage } from '../stage';
import type { ViewsDeps } from '../views-deps';

export type KeyboardOwner = 'ui' | 'panel' | 'view';
export type KeyboardFocus = ReturnType<typeof createKeyboardFocus>;
export type KeyboardFocusDeps = Pick<ViewsDeps, 'host' | 'runtime' | 'log' | 'now' | 'timers'> & { stage: Stage };

export function createKeyboardFocus({ host, runtime, log, now, timers, stage }: KeyboardFocusDeps) {
  const quietLog = createQuietLog(log, now);
  /** The last page that the person could see when it got the keyboard. */
  let rightful: Page | null = null;
  /** The keyboard was due to somebody while the window did not have the focus. */
  let isOwed = false;
  /** A page that cannot use the keyboard, and when the person had last used the UI page, which has it instead. */
  let lent: { by: ServiceView; uiInputAt: number | null } | null = null;

  const uiPage = () => alive(liveWindow(stage)?.page);
  const activeView = () => livingView(stage, stage.activeId);
  const panelPage = () => (stage.teamPanel?.isVisible ? alive(stage.teamPanel.page) : null);

  function give(page: Page | null) {
    if (!page || page.isDestroyed) return;
    if (isInFront(stage.window)) page.focus();
    else isOwed = true;
  }

  const isHung = ({ id }: ServiceView) => runtime.get(id)?.error?.kind === 'unresponsive';
  const mayHold = (view: ServiceView) => isShown(stage, view) && !isHung(view);

  function lend(by: ServiceView) {
    const ui = uiPage();
    lent = { by, uiInputAt: ui?.lastLocalInputAt ?? null };
    give(ui);
  }

  /** A page that hangs would swallow the application's own keys too. */
  function giveTo(view: ServiceView) {
    if (isHung(view)) lend(view);
    else give(view.page);
  }

  function isStillRightful(page: Page): boolean {
    if (page.isDestroyed) return false;
    if (page === uiPage() || page === panelPage()) return true;
    return [...stage.views.values()].some((view) => view.page === page && mayHold(view));
  }

  /** Whose the keyboard is. */
  function target(): Page | null {
    if (!liveWindow(stage)) return null;
    if (stage.isOverlayOpen || stage.isAppLocked || stage.hasUiFailed) return uiPage();
    if (rightful && isStillRightful(rightful)) return rightful;
    const active = activeView();
    return panelPage() ?? (active && mayHold(active) ? active.page : uiPage());
  }

  function restore() {
    const page = target();
    if (page && !page.isFocused) give(page);
  }

  /** An unreadable answer counts as somebody having the keyboard. */
  function focusedPage(): Page | null | 'unknown' {
    try {
      return alive(host.app.focusedPage());
    } catch {
      return 'unknown';
    }
  }

  function ensureOwner(hadHiddenFocus: boolean) {
    if (hadHiddenFocus || focusedPage() === null) restore();
  }

  const hiddenHolder = () =>
    [...stage.views.values()].find(
      (view) => !view.isClosing && !view.page.isDestroyed && view.page.isFocused && !isShown(stage, view),
    );

  return Object.freeze({
    give,
    giveTo,
    restore,
    target,
    ensureOwner,
    noteRightful(page: Page) {
      rightful = page;
    },

    /** Who has the keyboard now; null: nobody of ours, or a popup. */
    currentOwner(): KeyboardOwner | null {
      const page = focusedPage();
      if (page === null || page === 'unknown' || !liveWindow(stage)) return null;
      if (page === uiPage()) return 'ui';
      if (page === stage.teamPanel?.page) return 'panel';
      return page === activeView()?.page ? 'view' : null;
    },

    viewFocused(view: ServiceView) {
      if (isShown(stage, view)) {
        rightful = view.page;
        return;
      }
      if (!isInFront(stage.window)) return;
      const takeBack = () => {
        quietLog.debug(view.id, 'fokus keyboard direbut view latar; dikembalikan', { id: view.id });
        restore();
      };
      takeBack();
      // The browser may still be moving the focus; look again when it is done.
      timers.after(0, () => {
        const isStillHidden = !view.isClosing && !view.page.isDestroyed && !isShown(stage, view);
        if (isStillHidden && view.page.isFocused) takeBack();
      });
    },

    /** The page hangs, or has failed. */
    viewFailed(view: ServiceView) {
      if (view.page.isFocused) lend(view);
    },
    /** It gets the keyboard back, unless the person works in the UI page by now. */
    viewRecovered(view: ServiceView) {
      if (lent?.by !== view) return;
      const { uiInputAt } = lent;
      lent = null;
      const ui = uiPage();
      if (ui?.isFocused && ui.lastLocalInputAt === uiInputAt && isShown(stage, view)) give(view.page);
    },

    /** The pages' own focus events follow, so the check comes one turn later. */
    windowFocused() {
      timers.after(0, () => {
        if (stage.isDisposed || !isInFront(stage.window)) return;
        const wasOwed = isOwed;
        isOwed = false;
        if (wasOwed || hiddenHolder()) restore();
        else ensureOwner(false);
      });
    },
  });
}

const alive = (page: Page | null | undefined) => (page && !page.isDestroyed ? page : null);
