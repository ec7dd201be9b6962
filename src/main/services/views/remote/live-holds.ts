// Keeps the services awake, and at their real size, that somebody watches from elsewhere.

import type { BackgroundThrottling } from '../focus/background-throttling';
import { createBlock } from '../gates/gate-sources';
import { transferBusy } from '../leases/automation';
import type { HoldTable } from '../leases/hold-table';
import { viewError } from '../life/view-errors';
import type { OpenView } from '../life/view-opening';
import type { HtmlFullscreen } from '../screen/html-fullscreen';
import type { Layout } from '../screen/layout';
import type { Sleep } from '../sleep/sleep';
import { livingView, type Stage } from '../stage';
import type { ViewsDeps } from '../views-deps';

export type LiveHoldsDeps = {
  application: Pick<ViewsDeps, 'registry' | 'lang'>;
  stage: Stage;
  watchers: HoldTable;
  openView: OpenView;
  layout: Pick<Layout, 'applyBounds'>;
  fullscreen: Pick<HtmlFullscreen, 'exitAll'>;
  throttling: Pick<BackgroundThrottling, 'update'>;
  sleep: Pick<Sleep, 'yieldToTransfer'>;
};

export function createLiveHolds(deps: LiveHoldsDeps) {
  const { application, stage, watchers, layout } = deps;
  const { registry, lang } = application;
  function checkWatchable(id: string) {
    const service = registry.get(id);
    if (!service) throw viewError('service_not_found', lang());
    const block = createBlock(stage.gates, id);
    if (!service.enabled || block === 'owner') throw viewError('service_disabled', lang());
    if (block === 'transfer') throw transferBusy(lang);
  }

  function update(id: string) {
    livingView(stage, id)?.lastUse.touch('viewer');
    deps.throttling.update();
  }

  /** The answer ends the hold; it works once. Fails with a `CoreError`. */
  return (id: string): (() => void) => {
    checkWatchable(id);
    const release = watchers.acquire(id, 'live_view');
    let isHeld = true;
    deps.fullscreen.exitAll('live_view'); // the watched page needs its place in the window
    const view = deps.openView(id);
    if (view) layout.applyBounds(view);
    update(id);
    return () => {
      if (!isHeld) return;
      isHeld = false;
      release();
      if (watchers.isHeld(id)) return;
      deps.sleep.yieldToTransfer(id);
      update(id);
    };
  };
}
