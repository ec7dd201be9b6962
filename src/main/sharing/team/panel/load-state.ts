// Whether the panel's page is loading, ready or failed.
import type { Page } from '../../../../host/api';
import type { Logger } from '../../../base/logging/log';
import { createTimerSlot } from '../../../base/timing/timer-slot';
import type { Timers } from '../../../base/timing/timers';

export type PanelLoadState = 'loading' | 'ready' | 'error';
export type LoadStateDeps = {
  page: Page;
  isAllowed: (address: string) => boolean;
  onState: (state: PanelLoadState) => void;
  timers: Timers;
  log: Logger;
};

export const TEAM_PANEL_LOAD_STUCK_MS = 45_000;
const LOAD_REPLACED = -3;
const DETAIL_CHARS = 40;

export function followLoadState({ page, isAllowed, onState, timers, log }: LoadStateDeps) {
  const stuckTimer = createTimerSlot(timers);
  let isSettled = true;

  function begin() {
    isSettled = false;
    stuckTimer.set(TEAM_PANEL_LOAD_STUCK_MS, () => {
      if (isSettled || page.isDestroyed) return;
      log.info('panel tim terlalu lama memuat');
      onState('error'); // a late end can still make it ready
    });
    onState('loading');
  }
  function settle(state: 'ready' | 'error') {
    isSettled = true;
    stuckTimer.cancel();
    onState(state);
  }

  page.onLoadingStarted(begin);
  page.onLoadFailed(({ code, description, isMainFrame }) => {
    if (!isMainFrame || code === LOAD_REPLACED) return;
    log.info('halaman panel tim gagal dimuat', { errorCode: code, description: description.slice(0, DETAIL_CHARS) });
    settle('error');
  });
  // A failed load is finished too, but it has settled by then.
  page.onLoadFinished(() => !isSettled && settle('ready'));
  page.onLoadingStopped(() => !isSettled && settle(isAllowed(page.url) ? 'ready' : 'error'));
  page.onProcessGone(({ reason }) => {
    log.warn('proses panel tim berhenti', { reason });
    settle('error');
  });
  return { begin, stop: stuckTimer.cancel };
}
