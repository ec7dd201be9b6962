// Hides the view of a service while the UI page animates the switch to it with a picture. The hold always ends: by
// the UI page, soon after the service is ready, or at the latest when the UI page seems to have forgotten it.
import type { CancelTimer } from '../../../base/timing/timers';
import { isUsable } from '../life/page-load';
import type { ViewEntry } from '../service-view';
import { livingView, type Stage } from '../stage';
import type { ViewsDeps } from '../views-deps';

const SWITCH_HOLD_MAX_MS = 32_000;
const SWITCH_READY_GRACE_MS = 4_000;

export type SwitchHold = ReturnType<typeof createSwitchHold>;
export type SwitchHoldDeps = {
  application: Pick<ViewsDeps, 'timers' | 'log'>;
  stage: Stage;
};

export function createSwitchHold({ application, stage }: SwitchHoldDeps) {
  const { timers, log } = application;
  let startedAt = 0;
  let cancelMaximum: CancelTimer = () => {};
  let cancelGrace: CancelTimer | null = null;

  function hold(id: string | null) {
    cancelMaximum();
    cancelGrace?.();
    cancelGrace = null;
    stage.change({ heldId: id });
  }
  const release = () => hold(null);

  /** Called whenever the service may have become ready. */
  function armGrace(id: string) {
    const view = livingView(stage, id);
    if (stage.heldId !== id || cancelGrace || !view || !isUsable(view.load)) return;
    cancelGrace = timers.after(SWITCH_READY_GRACE_MS, () => {
      const waitedMs = timers.monotonicMs() - startedAt;
      log.warn('tujuan transisi siap tetapi tahanan tidak dilepas renderer: view dipasang (swa-pulih)', {
        id,
        waitedMs,
      });
      release();
    });
  }

  stage.closing.on(({ id }) => {
    if (stage.heldId === id) release();
  });

  return Object.freeze({
    setSwitchHold(wanted: string | null) {
      const id = stage.isDisposed ? null : wanted;
      hold(id);
      if (id === null) return;
      startedAt = timers.monotonicMs();
      cancelMaximum = timers.after(SWITCH_HOLD_MAX_MS, () => {
        const waitedMs = timers.monotonicMs() - startedAt;
        log.warn('tahanan transisi pindah layanan mencapai batas keras: view dipasang apa adanya', { id, waitedMs });
        release();
      });
      armGrace(id);
    },
    armGrace,
    release,
    /** Whether the target can be pictured. */
    switchTargetReady: (view: ViewEntry) => !view.isClosing && isUsable(view.load),
  });
}
