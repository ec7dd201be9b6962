// Listens to the page of a service view for as long as the page lives, and hands each event to whoever deals with it.

import type { QuietLog } from '../../../base/limits/quiet-log';
import type { LeaveQuestion } from '../dialogs/leave-question';
import type { PageDialogs } from '../dialogs/page-dialogs';
import type { BackgroundThrottling } from '../focus/background-throttling';
import type { KeyboardFocus } from '../focus/keyboard-focus';
import type { PageZoom } from '../life/page-zoom';
import type { Popups } from '../popups/popups';
import type { HtmlFullscreen } from '../screen/html-fullscreen';
import type { ViewEntry } from '../service-view';
import type { ServiceSessions } from '../sessions/service-sessions';
import type { SleepAttempts } from '../sleep/sleep-attempts';
import type { ViewsDeps } from '../views-deps';
import type { HangWatchdog } from '../watchdog/hang-watchdog';
import { followInput } from './input-tracking';
import type { NavState } from './nav-state';
import type { createNavigations } from './navigations';
import type { createPageLoading } from './page-loading';
import type { createProcessEnd } from './process-end';
import type { TitleUnread } from './title-unread';
import { whileOpen } from './while-open';

export type PageEvents = ReturnType<typeof createPageEvents>;
export type PageEventsDeps = {
  application: Pick<ViewsDeps, 'log' | 'now' | 'registry' | 'hooks' | 'keys' | 'onUserInput'>;
  navigations: ReturnType<typeof createNavigations>;
  loading: ReturnType<typeof createPageLoading>;
  processEnd: ReturnType<typeof createProcessEnd>;
  navState: NavState;
  titles: Pick<TitleUnread, 'titleChanged'>;
  popups: Pick<Popups, 'followView'>;
  sessions: Pick<ServiceSessions, 'sessionCtx'>;
  zoom: PageZoom;
  focus: Pick<KeyboardFocus, 'follow'>;
  throttling: Pick<BackgroundThrottling, 'update'>;
  fullscreen: Pick<HtmlFullscreen, 'entered' | 'left'>;
  dialogs: Pick<PageDialogs, 'pageDialogHoldsProcess'>;
  watchdog: Pick<HangWatchdog, 'markUnresponsive' | 'markResponsive'>;
  quietLog: QuietLog;
  sleepAttempts: Pick<SleepAttempts, 'documentCommitted' | 'pageObjects'>;
  leaveQuestion: Pick<LeaveQuestion, 'mayGo'>;
};

export function createPageEvents(deps: PageEventsDeps) {
  const { application, sessions, navigations, loading } = deps;
  const { log, registry, hooks } = application;

  function committed(view: ViewEntry, url: string) {
    deps.sleepAttempts.documentCommitted(view);
    navigations.committed(view, url);
    view.titleUnread.reset();
    deps.navState(view);
    deps.throttling.update(); // a new view may be held already
    loading.committed(view);
  }

  function documentReady(view: ViewEntry) {
    const { id, page } = view;
    deps.zoom.apply(view);
    const service = registry.get(id);
    if (service) hooks.domReady({ ...sessions.sessionCtx(service, page.session), page });
    view.load.note('painted');
  }

  function unresponsive(view: ViewEntry) {
    const { id } = view;
    if (deps.dialogs.pageDialogHoldsProcess(view)) {
      deps.quietLog.debug(`dialog:${id}`, 'halaman layanan menunggu jawaban dialog; bukan macet', { id });
      return;
    }
    log.warn('halaman layanan tidak merespons', { id });
    deps.watchdog.markUnresponsive(view);
  }

  function followKeys(view: ViewEntry) {
    view.page.setKeyRules(application.keys.rules('service'));
    view.page.onKeyPressed((press) => {
      if (press.type === 'down') view.lastUse.touch('key');
      if (press.isKept && !press.isInjected && !view.isClosing) application.keys.onPressed(press, view.id);
    });
  }

  return Object.freeze({
    wireEntry(view: ViewEntry) {
      const { id, page } = view;
      followInput(view, application);
      followKeys(view);
      deps.focus.follow(page);
      navigations.follow(view);
      loading.follow(view);
      deps.processEnd.follow(view);
      deps.popups.followView(view);

      page.mayStay(() => deps.sleepAttempts.pageObjects(view));
      page.mayLeave(() => deps.leaveQuestion.mayGo(view));
      page.onCommitted(whileOpen(view, ({ url }) => committed(view, url)));
      page.onDocumentReady(whileOpen(view, () => documentReady(view)));
      page.onNavigatedInPage(
        whileOpen(view, ({ url, isMainFrame }) => {
          if (!isMainFrame) return;
          deps.navState(view);
          navigations.movedInPage(view, url);
        }),
      );
      page.onTitleChanged(whileOpen(view, ({ title }) => deps.titles.titleChanged(view, title)));
      page.onAudibleChanged(() => deps.throttling.update());
      page.onZoomAsked(whileOpen(view, (direction) => void deps.zoom.zoomBy(id, direction)));
      page.onFullscreenEntered(whileOpen(view, () => deps.fullscreen.entered(view)));
      page.onFullscreenLeft(() => deps.fullscreen.left(view));
      page.onUnresponsive(whileOpen(view, () => unresponsive(view)));
      page.onResponsive(whileOpen(view, () => deps.watchdog.markResponsive(view)));
      page.onFirstScriptFailed(({ error }) => log.error('skrip halaman layanan gagal dimuat', { id, err: error }));
    },
  });
}
