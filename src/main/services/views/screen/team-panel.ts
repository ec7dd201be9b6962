// Puts the dashboard's panel in the place of the active service, and keeps it there.
import type { View } from '../../../../host/api';
import { createEvent } from '../../../../shared/base/event';
import type { KeyboardFocus } from '../focus/keyboard-focus';
import { liveWindow, panelComesOnScreen, type Stage } from '../stage';
import type { ViewsDeps } from '../views-deps';
import type { FindInPage } from './find-in-page';
import type { HtmlFullscreen } from './html-fullscreen';
import { sameRectangle } from './same-rectangle';

/**
 * The stage's `teamPanel` field records which view is the panel. `show` puts a view into that
 * field but leaves it hidden and does not add it to the window; `syncTeamPanel` does that, places
 * it and makes it visible, and has to run again when the stage changes. A panel that is replaced,
 * taken away or found dead leaves through `detach`.
 */
export type PanelEnd = 'gone' | 'window_closed' | 'activate' | 'owner';
export type TeamPanel = ReturnType<typeof createTeamPanel>;
export type TeamPanelDeps = {
  application: Pick<ViewsDeps, 'log'>;
  stage: Stage;
  focus: Pick<KeyboardFocus, 'choose' | 'follow'>;
  fullscreen: Pick<HtmlFullscreen, 'htmlFullscreen' | 'exit'>;
  find: Pick<FindInPage, 'end'>;
};

export function createTeamPanel({ application, stage, focus, fullscreen, find }: TeamPanelDeps) {
  const { log } = application;
  const detached = createEvent<PanelEnd>((error) => log.warn('pendengar lepas panel tim gagal', { err: error }));
  // A view that is shown, taken away and shown again is followed just once.
  const followed = new WeakSet<View>();

  function leaveWindow(panel: View) {
    const window = liveWindow(stage);
    if (!panel.page.isDestroyed) panel.setVisible(false);
    if (window?.views.includes(panel)) window.removeView(panel);
  }

  function detach(why: PanelEnd) {
    const panel = stage.teamPanel;
    if (!panel) return;
    stage.inOneGo(() => {
      // Cleared first, so a listener of `detached` that calls `detach` again finds no panel and
      // returns.
      stage.change({ teamPanel: null });
      leaveWindow(panel);
      log.debug('panel tim dilepas', { why });
      if (why !== 'owner') detached.emit(why);
    });
  }

  function install(panel: View) {
    // Replacing a panel counts as the owner's act, so listeners are not told.
    detach('owner');
    const inFullscreen = fullscreen.htmlFullscreen();
    if (inFullscreen !== null) fullscreen.exit(inFullscreen, 'switch');
    find.end();
    stage.change({ teamPanel: panel });
    panel.setVisible(false);
    focus.choose(panel.page);
    if (!followed.has(panel)) focus.follow(panel.page);
    followed.add(panel);
    log.debug('panel tim dipasang');
  }

  return Object.freeze({
    /** Null takes it away. False: there is no window for it, or its page is gone. */
    show(panel: View | null): boolean {
      if (!panel) {
        detach('owner');
        return true;
      }
      if (stage.isDisposed || !liveWindow(stage) || panel.page.isDestroyed) return false;
      // Showing the same panel again must not hide it or move the focus.
      if (stage.teamPanel !== panel) stage.inOneGo(() => install(panel));
      return true;
    },
    detach,
    /** Something else took its place, or it is gone; not told when its owner took it away itself. */
    onDetached: detached.on,
    syncTeamPanel() {
      const panel = stage.teamPanel;
      if (!panel) return;
      const window = liveWindow(stage);
      if (!window || panel.page.isDestroyed) {
        detach('gone');
        return;
      }
      if (stage.gates.privacyActive()) {
        // The view leaves the window but stays in `teamPanel`, so a later call adds it again once
        // the gate no longer holds.
        leaveWindow(panel);
        return;
      }
      if (!window.views.includes(panel)) window.addView(panel);
      const { rendererBounds } = stage;
      const isWanted = panelComesOnScreen(stage) && !stage.overlayOpen;
      // Placed before it is made visible, so it does not appear at its old bounds.
      if (isWanted && rendererBounds && !sameRectangle(panel.bounds, rendererBounds)) panel.setBounds(rendererBounds);
      if (panel.isVisible !== isWanted) panel.setVisible(isWanted);
    },
  });
}
