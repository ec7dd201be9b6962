// Service pages that fill the whole window: at most one view at a time, and popups in windows of their own. A page is
// asked to leave first; one that does not is taken out by force.
import type { Page } from '../../../../host/api';
import { t } from '../../../base/texts/texts';
import type { CancelTimer } from '../../../base/timing/timers';
import { serviceNameOf } from '../service-name';
import type { RemoteUse } from '../service-use';
import type { Popup, ViewEntry } from '../service-view';
import { isCurrent, liveWindow, mayBeSeen, type Stage } from '../stage';
import type { ViewsDeps } from '../views-deps';

const FULLSCREEN_EXIT_FALLBACK_MS = 1_000;
/** The isolated world in which the core speaks to the page's fullscreen element. */
export const CORE_FULLSCREEN_WORLD_ID = 1990;
const LEAVE_SCRIPT = 'void (document.fullscreenElement && document.exitFullscreen().catch(() => {}))';

export type FullscreenEnd =
  | 'gate'
  | 'replaced'
  | 'crashed'
  | 'destroyed'
  | 'privacy'
  | 'service_locked'
  | 'locked'
  | 'ai_busy'
  | 'switch'
  | 'overlay'
  | 'ui_failure'
  | 'live_view'
  | 'remote_control'
  | 'api';

type ViewInFullscreen = {
  id: string;
  page: Page;
  /** The window already filled the screen, and stays so afterwards. */
  wasWindowFullscreen: boolean;
  cancelExit: CancelTimer | null;
};

export type HtmlFullscreen = ReturnType<typeof createHtmlFullscreen>;
export type HtmlFullscreenDeps = {
  application: Pick<ViewsDeps, 'host' | 'registry' | 'getDefinition' | 'lang' | 'timers' | 'log'>;
  stage: Stage;
  remote: Pick<RemoteUse, 'isControlled'>;
};

function askToLeave(page: Page) {
  if (page.isDestroyed) return;
  page.mainFrame?.runIsolated(CORE_FULLSCREEN_WORLD_ID, LEAVE_SCRIPT).catch(() => {}); // the timer sees to it
}

export function createHtmlFullscreen({ application, stage, remote }: HtmlFullscreenDeps) {
  const { timers, log } = application;
  const windowBefore = new WeakMap<Page, boolean>();
  const popupExits = new Map<Popup, CancelTimer | null>();
  let current: ViewInFullscreen | null = null;

  /** Says who fills the screen, so that no page can pose as something else. */
  function tellOwner(id: string | null) {
    const name = id !== null && serviceNameOf(id, application);
    application.host.showNotice(name ? t(application.lang(), 'fullscreen.owner', { name }) : null);
  }

  function clear() {
    current?.cancelExit?.();
    current = null;
    tellOwner(null);
    stage.change({ fullscreenPage: null });
  }

  function force(state: ViewInFullscreen, reason: FullscreenEnd) {
    if (current !== state) return;
    stage.inOneGo(() => {
      clear();
      const window = liveWindow(stage);
      if (window?.isFullscreen && !state.wasWindowFullscreen) window.setFullscreen(false);
    });
    log.warn('layar penuh HTML layanan diakhiri paksa', { id: state.id, reason });
  }

  function popupLeft(popup: Popup) {
    popupExits.get(popup)?.();
    if (popupExits.delete(popup)) tellOwner(null);
  }

  function exitPopup(popup: Popup) {
    if (popupExits.get(popup) !== null || popup.window.isDestroyed) return; // not in fullscreen, or already leaving
    askToLeave(popup.page);
    const cancel = timers.after(FULLSCREEN_EXIT_FALLBACK_MS, () => {
      popupLeft(popup);
      if (!popup.window.isDestroyed && popup.window.isFullscreen) popup.window.setFullscreen(false);
    });
    popupExits.set(popup, cancel);
  }

  function exit(id: string, reason: FullscreenEnd) {
    const state = current;
    if (state?.id === id && !state.cancelExit) {
      log.info('layar penuh HTML layanan diakhiri', { id, reason });
      state.cancelExit = timers.after(FULLSCREEN_EXIT_FALLBACK_MS, () => force(state, reason));
      askToLeave(state.page);
    }
    for (const popup of stage.views.get(id)?.popups ?? []) exitPopup(popup);
  }

  const mayStay = (view: ViewEntry) =>
    isCurrent(stage, view) && mayBeSeen(stage, view) && !remote.isControlled(view.id);

  /** The page cannot be asked any more. */
  function pageGone(page: Page, reason: 'crashed' | 'destroyed') {
    if (current?.page === page) force(current, reason);
  }
  stage.closing.on(({ page }) => pageGone(page, 'destroyed'));

  return Object.freeze({
    /** The service whose view fills the window. */
    htmlFullscreen: () => current?.id ?? null,

    /** The page may enter fullscreen now. */
    granted(page: Page) {
      windowBefore.set(page, liveWindow(stage)?.isFullscreen === true);
    },

    entered(view: ViewEntry) {
      const { id, page } = view;
      if (view.isClosing || page.isDestroyed) return;
      const wasWindowFullscreen = windowBefore.get(page) ?? false;
      windowBefore.delete(page);
      if (current?.page === page) return;
      if (current) force(current, 'replaced');
      current = { id, page, wasWindowFullscreen, cancelExit: null };
      log.info('layanan masuk layar penuh HTML', { id });
      if (!mayStay(view)) {
        exit(id, 'gate');
        return;
      }
      tellOwner(id);
      if (view.isAttached) liveWindow(stage)?.addView(view.view); // above all others
      stage.change({ fullscreenPage: page });
    },

    /** The page left by itself, or because it was asked to. */
    left(view: ViewEntry) {
      if (current?.page !== view.page) return;
      clear();
      log.info('layanan keluar layar penuh HTML', { id: view.id });
    },

    exit,
    exitAll(reason: FullscreenEnd) {
      for (const id of stage.views.keys()) exit(id, reason);
    },
    pageGone,

    popupEntered(popup: Popup, serviceId: string) {
      popupExits.set(popup, null);
      tellOwner(serviceId);
    },
    popupLeft,
  });
}
