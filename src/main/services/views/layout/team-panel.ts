// Keeps the dashboard panel in the place of the active service while it is installed.
import type { View } from '../../../../host/api';
import { createEvent } from '../../../../shared/base/event';
import type { KeyboardFocus } from '../focus/keyboard-focus';
import { liveWindow, type Stage } from '../stage';
import type { ViewsDeps } from '../views-deps';
import { sameRectangle } from './same-rectangle';

export type PanelEnd = 'gone' | 'window_closed' | 'activate' | 'owner';
export type TeamPanel = ReturnType<typeof createTeamPanel>;
export type TeamPanelDeps = {
  application: Pick<ViewsDeps, 'log'>;
  stage: Stage;
  focus: Pick<KeyboardFocus, 'choose' | 'follow'>;
};

export function createTeamPanel({ application, stage, focus }: TeamPanelDeps) {
  const { log } = application;
  const detached = createEvent<PanelEnd>((error) => log.warn('pendengar lepas panel tim gagal', { err: error }));
  // A panel that is installed again must not be followed twice. The weak set does not keep a panel
  // alive.
  const followed = new WeakSet<View>();

  function leaveWindow(panel: View) {
    const window = liveWindow(stage);
    if (!panel.page.isDestroyed) panel.setVisible(false);
    if (window?.views.includes(panel)) window.removeView(panel);
  }

  // Does nothing without a panel, so it may be called twice. Every reason but "owner" reaches the
  // listeners.
  function detach(why: PanelEnd, isUpdateWanted = true) {
    const panel = stage.teamPanel;
    if (!panel) return;
    // Cleared before anyone is told, so a listener that calls `detach` again finds nothing and
    // causes no second event.
    stage.teamPanel = null;
    leaveWindow(panel);
    log.debug('panel tim dilepas', { why });
    if (why !== 'owner') detached.emit(why);
    if (isUpdateWanted) stage.changed.emit();
  }

  return Object.freeze({
    /** The panel shows with the next visibility pass. */
    install(panel: View) {
      stage.teamPanel = panel;
      panel.setVisible(false);
      focus.choose(panel.page);
      if (followed.has(panel)) return;
      followed.add(panel);
      focus.follow(panel.page);
    },
    detach,
    /** Not told when the panel's owner took it away itself. */
    onDetached: detached.on,
    // Compares before it sets, so repeated passes over an unchanged stage leave the panel alone.
    sync() {
      const panel = stage.teamPanel;
      if (!panel) return;
      const window = liveWindow(stage);
      if (!window || panel.page.isDestroyed) {
        detach('gone');
        return;
      }
      if (stage.gates.privacyActive()) {
        // The panel leaves the window but stays on the stage, so the first pass after privacy ends
        // adds it again.
        leaveWindow(panel);
        return;
      }
      if (!window.views.includes(panel)) window.addView(panel);
      const { serviceArea } = stage;
      const isWanted = !stage.isAppLocked && !stage.isOverlayOpen && !stage.hasUiFailed && serviceArea !== null;
      // The place is set before the panel is shown, so it does not appear at its old bounds first.
      // Without a service area it keeps its bounds and is hidden.
      if (isWanted && !sameRectangle(panel.bounds, serviceArea)) panel.setBounds(serviceArea);
      if (panel.isVisible !== isWanted) panel.setVisible(isWanted);
    },
  });
}
