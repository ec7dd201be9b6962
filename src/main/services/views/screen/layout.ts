// Gives the views their places in the main window and shows the one that belongs on screen.
import type { Page, Rectangle } from '../../../../host/api';
import type { CancelTimer } from '../../../base/timing/timers';
import type { ViewEntry } from '../service-view';
import { liveWindow, mayBeSeen, type Stage } from '../stage';
import type { ViewsDeps } from '../views-deps';
import { sameRectangle } from './same-rectangle';
import { toViewBounds } from './view-bounds';

/** Hidden views follow a new size only when it has settled: each of them has to lay out its whole page. */
const HIDDEN_BOUNDS_DEBOUNCE_MS = 250;

export type Layout = ReturnType<typeof createLayout>;
export type LayoutDeps = {
  application: Pick<ViewsDeps, 'timers'>;
  stage: Stage;
};

export function createLayout({ application, stage }: LayoutDeps) {
  const { timers } = application;
  let uiRectangle: Rectangle | null = null;
  /** Pages that load while there is no room for them are laid out as they will be shown. */
  let lastArea: Rectangle | null = null;
  let cancelHiddenBounds: CancelTimer = () => {};
  let lastFullscreenPage: Page | null = null;

  function measure(): Rectangle | null {
    const window = liveWindow(stage);
    return window && uiRectangle && toViewBounds(uiRectangle, window.page?.zoom ?? 1, window.contentSize);
  }

  function boundsOf(view: ViewEntry): Rectangle {
    const { width = 0, height = 0 } = liveWindow(stage)?.contentSize ?? {};
    const content = { x: 0, y: 0, width: Math.max(1, width), height: Math.max(1, height) };
    const isFullscreen = stage.fullscreenPage === view.page && width > 0 && height > 0;
    return isFullscreen ? content : (lastArea ?? content);
  }

  function applyBounds(view: ViewEntry) {
    const bounds = boundsOf(view);
    if (view.isClosing || sameRectangle(view.view.bounds, bounds)) return;
    view.boundsCalls++;
    view.view.setBounds(bounds);
  }

  function layOut() {
    if (stage.isDisposed) return;
    const rendererBounds = measure();
    lastArea = rendererBounds ?? lastArea;
    liveWindow(stage)?.setPopupArea(rendererBounds);
    const active = stage.activeId === null ? undefined : stage.views.get(stage.activeId);
    if (active) applyBounds(active);
    cancelHiddenBounds();
    cancelHiddenBounds = timers.after(HIDDEN_BOUNDS_DEBOUNCE_MS, () => {
      for (const view of stage.views.values()) applyBounds(view);
    });
    stage.change({ rendererBounds });
  }

  return Object.freeze({
    /** Null: the UI page has no room for a service now. */
    setUiRectangle(rectangle: Rectangle | null) {
      uiRectangle = rectangle;
      layOut();
    },
    /** After the window or the zoom of the UI page changed. */
    layOut,
    applyBounds,
    /** Shows and hides the views as everything stands now. */
    update() {
      const outOfFullscreen = lastFullscreenPage === stage.fullscreenPage ? null : lastFullscreenPage;
      lastFullscreenPage = stage.fullscreenPage;
      for (const view of stage.views.values()) {
        const isWanted = mayBeSeen(stage, view);
        if (isWanted || view.page === outOfFullscreen) applyBounds(view);
        if (view.view.isVisible !== isWanted) view.view.setVisible(isWanted);
      }
    },
    stop: () => cancelHiddenBounds(),
  });
}
