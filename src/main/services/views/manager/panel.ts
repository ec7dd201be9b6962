// Puts the dashboard's panel in the place of the active service.
import type { View } from '../../../../host/api';
import type { HtmlFullscreen } from '../capture/html-fullscreen';
import type { TeamPanel } from '../layout/team-panel';
import { liveWindow, type Stage } from '../stage';
import type { ViewsDeps } from '../views-deps';
import type { FindInPage } from './find-in-page';

export type PanelDeps = {
  application: Pick<ViewsDeps, 'log'>;
  stage: Stage;
  teamPanel: Pick<TeamPanel, 'install' | 'detach' | 'onDetached'>;
  fullscreen: Pick<HtmlFullscreen, 'current' | 'exit'>;
  find: Pick<FindInPage, 'end'>;
};

export function createPanel({ application, stage, teamPanel, fullscreen, find }: PanelDeps) {
  const { log } = application;
  return Object.freeze({
    /** Null takes it away. False: there is no window for it, or its page is gone. */
    showPanel(panel: View | null): boolean {
      if (!panel) {
        teamPanel.detach('owner');
        return true;
      }
      if (stage.isDisposed || !liveWindow(stage) || panel.page.isDestroyed) return false;
      if (stage.teamPanel !== panel) {
        teamPanel.detach('owner', false);
        const inFullscreen = fullscreen.current();
        if (inFullscreen !== null) fullscreen.exit(inFullscreen, 'switch');
        find.end();
        teamPanel.install(panel);
        log.debug('panel tim dipasang');
      }
      stage.changed.emit();
      return true;
    },
    /** Something else took its place, or it is gone. */
    onPanelDetached: teamPanel.onDetached,
  });
}
