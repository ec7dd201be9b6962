// Keeps the services awake, and at their real size, that somebody watches from elsewhere.
import type { HtmlFullscreen } from '../capture/html-fullscreen';
import type { BackgroundThrottling } from '../focus/background-throttling';
import { createBlockOf } from '../gates/gate-sources';
import type { Layout } from '../layout/layout';
import { viewError } from '../life/view-errors';
import type { ViewLife } from '../life/view-life';
import { livingView, type Stage } from '../stage';
import type { ViewsDeps } from '../views-deps';
import { transferBusy } from './automation';
import type { Sleep } from './sleep';

/**
 * The type is read from what createLiveHolds returns, so a method added to the frozen object below
 * is part of it at once.
 */
export type LiveHolds = ReturnType<typeof createLiveHolds>;
export type LiveHoldsDeps = Pick<ViewsDeps, 'registry' | 'lang' | 'now'> & {
  stage: Stage;
  life: Pick<ViewLife, 'getOrCreate'>;
  layout: Pick<Layout, 'applyBounds'>;
  fullscreen: Pick<HtmlFullscreen, 'exitAll'>;
  throttling: Pick<BackgroundThrottling, 'update'>;
  sleep: Pick<Sleep, 'yieldToTransfer'>;
};

export function createLiveHolds(deps: LiveHoldsDeps) {
  const { stage, life, layout, registry, lang, now } = deps;
  /** The holds of each service that has any. */
  const holds = new Map<string, Set<object>>();

  // Runs before a hold is stored, so a refused call leaves nothing to release. A service that is
  // switched off and one with an 'owner' block get the same error; a 'transfer' block gets an
  // error of its own.
  function checkWatchable(id: string) {
    const service = registry.get(id);
    if (!service) throw viewError('service_not_found', lang());
    const block = createBlockOf(stage.gates, id);
    if (!service.enabled || block === 'owner') throw viewError('service_disabled', lang());
    if (block === 'transfer') throw transferBusy('transfer_in_progress', lang);
  }

  // Both the first and the last moment of watching count as activity of the view. Throttling is
  // updated even when there is no view.
  function update(id: string) {
    const view = livingView(stage, id);
    if (view) view.lastActivityAt = now();
    deps.throttling.update();
  }

  return Object.freeze({
    /** The answer ends the hold; it works once. Fails with a `CoreError`. */
    holdLive(id: string): () => void {
      checkWatchable(id);
      // A fresh object gives each call its own identity, so two holds on one service count as two
      // and each is released separately.
      const hold = {};
      const own = holds.get(id) ?? new Set();
      // The hold is stored before the view is made, so isWatched already answers true while the
      // steps below run.
      holds.set(id, own.add(hold));
      deps.fullscreen.exitAll('live_view'); // the watched page needs its place in the window
      const view = life.getOrCreate(id);
      if (view) layout.applyBounds(view);
      update(id);
      return () => {
        // Goes on only for the last hold. With two holds, the first release leaves a size of 1 and
        // stops here. A repeated release finds nothing to delete. After forget, the map has no set
        // or a newer one, which an old release must not remove.
        if (!own.delete(hold) || own.size > 0 || holds.get(id) !== own) return;
        // The entry goes first, so isWatched is already false when sleep and throttling are told.
        holds.delete(id);
        deps.sleep.yieldToTransfer(id);
        update(id);
      };
    },
    isWatched: (id: string) => holds.has(id),
    isAnyWatched: () => holds.size > 0,
    count: (id: string) => holds.get(id)?.size ?? 0,
    // Skips the steps of a normal release. Answers handed out earlier still work on their old set,
    // but change nothing else.
    forget: (id: string) => void holds.delete(id),
  });
}
