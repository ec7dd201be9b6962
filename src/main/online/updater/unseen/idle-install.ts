// Waits until nobody uses the computer and no page holds unsaved work, then has a downloaded update installed.
import type { Logger } from '../../../base/logging/log';
import { withTimeLimit } from '../../../base/timing/time-limit';
import { createTimerSlot } from '../../../base/timing/timer-slot';
import type { Timers } from '../../../base/timing/timers';
import { findDisturbance, type QuietSources } from './quiet-sources';

const AUTO_INSTALL_IDLE_S = 30 * 60;
const AUTO_INSTALL_POLL_MS = 60_000;
const AUTO_INSTALL_CLEAN_TICKS = 5;
const AUTO_INSTALL_HOLD_MAX_TICKS = 60;
const UNLOAD_PROBE_MAX_MS = 15_000;

export type IdleInstallDeps = {
  /** An update waits, and the person lets it install itself. */
  isWanted: () => boolean;
  quiet: QuietSources;
  /** False: it did not come to it. */
  install: () => Promise<boolean>;
  /** Shorter in tests. */
  pollMs?: number | undefined;
  now: () => number;
  timers: Timers;
  log: Logger;
};

/** A page that objects again and again is asked less and less often. */
export const cleanPollsNeeded = (objections: number) =>
  Math.min(AUTO_INSTALL_HOLD_MAX_TICKS, AUTO_INSTALL_CLEAN_TICKS * 2 ** Math.max(0, objections - 1));

export function createIdleInstall(deps: IdleInstallDeps) {
  const { isWanted, quiet, install, pollMs = AUTO_INSTALL_POLL_MS, now, timers, log } = deps;
  const next = createTimerSlot(timers);
  let isBusy = false;
  let cleanPolls = 0;
  let objections = 0;
  let lastPollAt = 0;
  let lastReason: string | null = null;

  function note(reason: string) {
    if (reason !== lastReason) log.info('pasang otomatis menunggu', { reason });
    lastReason = reason;
  }
  /** In doubt somebody would be disturbed. */
  function disturbance(): string | null {
    try {
      return findDisturbance(quiet, AUTO_INSTALL_IDLE_S);
    } catch (err) {
      log.warn('syarat pasang otomatis tidak terbaca; ditunda', { err });
      return 'galat';
    }
  }

  function arm() {
    next.cancel();
    if (!isBusy && isWanted()) next.set(pollMs, () => void poll());
  }

  async function poll() {
    if (isBusy || !isWanted()) return;
    const hasSlept = now() - lastPollAt > 2 * pollMs;
    if (hasSlept) cleanPolls = 0;
    lastPollAt = now();
    const reason = disturbance();
    if (reason === 'dipakai') objections = 0;
    if (reason) {
      cleanPolls = 0;
      note(reason);
    } else if (++cleanPolls >= cleanPollsNeeded(objections)) {
      cleanPolls = 0;
      isBusy = true;
      await tryInstall().catch((err) => log.warn('pasang otomatis gagal', { err }));
      isBusy = false;
    }
    arm();
  }

  async function tryInstall() {
    const holds = await withTimeLimit(timers, UNLOAD_PROBE_MAX_MS, quiet.pagesHoldUnload(), () => true).catch((err) => {
      log.warn('uji kering halaman gagal; pasang otomatis ditunda', { err });
      return true;
    });
    if (holds) {
      objections += 1;
      return note('halaman_menahan');
    }
    objections = 0;
    const reason = isWanted() ? disturbance() : 'batal'; // the pages took their time
    if (reason) return note(reason);
    log.info('memasang pembaruan otomatis: PC tidak dipakai');
    if (!(await install())) note('pasang_gagal');
  }

  return Object.freeze({
    /** Whenever the update or the settings have changed. */
    review() {
      if (!isWanted()) next.cancel();
      else if (!next.isSet()) arm();
    },
  });
}
