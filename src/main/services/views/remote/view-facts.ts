// What a remote viewer's side needs to know about the view that it shows.
import type { Size } from '../../../../host/api';
import { liveViewPhysicalSize } from '../../../../shared/sharing/live-view-geometry';
import { liveWindow, livingView, type Stage } from '../stage';

export function createViewFacts({ stage }: { stage: Stage }) {
  function viewSize(id: string): Size | null {
    const view = livingView(stage, id);
    if (!view || view.page.isDestroyed) return null;
    const { width, height } = view.view.bounds;
    return width > 0 && height > 0 ? { width, height } : null;
  }

  return Object.freeze({
    viewSize,
    /** In the pixels of the screen that the window is on. */
    viewPhysical(id: string) {
      const size = viewSize(id);
      const scale = liveWindow(stage)?.displayScale || 1;
      const physical = size && liveViewPhysicalSize(size.width, size.height, scale);
      return physical && { width: physical.w, height: physical.h, scale };
    },
    /** The last input of the person at this computer. */
    lastLocalInputAt: (id: string) => livingView(stage, id)?.input.localAt ?? null,
  });
}
