// Gives way to what the UI page opens above the services, such as menus and dialogs: a picture takes their place.

import { isShown, livingView, type Stage } from '../stage';
import type { HtmlFullscreen } from './html-fullscreen';
import type { Pictures } from './pictures';
import type { SnapshotMode } from './snapshot-encoding';

/** A picture taken ahead must be newer than others, because the overlay may open a little later. */
const SNAPSHOT_PREFETCH_FRESH_MS = 500;

export type Overlay = ReturnType<typeof createOverlay>;
export type OverlayDeps = {
  stage: Stage;
  fullscreen: Pick<HtmlFullscreen, 'htmlFullscreen' | 'exit'>;
  pictures: Pick<Pictures, 'ofView' | 'ofPanel'>;
};

export function createOverlay(deps: OverlayDeps) {
  const { stage, fullscreen, pictures } = deps;
  let mode: SnapshotMode | null = null;

  const shownView = () => {
    const view = livingView(stage, stage.activeId);
    return view && isShown(stage, view) ? view : null;
  };

  /** Null: nothing of ours is on screen, or it may not be shown. */
  async function picture(wanted: SnapshotMode | null): Promise<string | null> {
    if (stage.isAppLocked) return null;
    if (stage.teamPanel?.isVisible) return pictures.ofPanel(wanted);
    const view = shownView();
    return view && pictures.ofView(view, wanted);
  }

  async function open(wanted: SnapshotMode | null): Promise<string | null> {
    mode = wanted;
    const inFullscreen = fullscreen.htmlFullscreen();
    if (inFullscreen !== null) fullscreen.exit(inFullscreen, 'overlay');
    const taking = picture(wanted);
    stage.change({ overlayOpen: true }, taking); // until then the page stays on screen, so that nothing flickers
    return taking;
  }

  function close() {
    mode = null;
    stage.change({ overlayOpen: false });
  }

  return Object.freeze({
    /** On opening, the picture of what the overlay covers. */
    async setOverlay(isOpen: boolean, wanted: SnapshotMode | null = null): Promise<string | null> {
      if (isOpen) return open(wanted);
      close();
      return null;
    },
    /** An overlay is about to open: its picture should be there at once. */
    prefetchSnapshot() {
      if (stage.isDisposed || stage.isAppLocked || stage.overlayOpen || stage.uiSuspended) return;
      if (stage.gates.privacyActive()) return;
      const view = shownView();
      if (stage.teamPanel?.isVisible) void pictures.ofPanel('plain');
      else if (view) void pictures.ofView(view, 'plain', SNAPSHOT_PREFETCH_FRESH_MS);
    },
    /** What covers the services hides only a part of them. */
    isSmall: () => stage.overlayOpen && mode === 'plain',
  });
}
