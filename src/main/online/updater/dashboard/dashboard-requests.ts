// The web dashboard may ask for an update, never for which one. The person is asked before it installs, or it installs
// after a countdown once nobody uses the computer.
import type { AppUpdatePayload, AppUpdateResult } from '../../../../shared/online/hub-frames';
import { APP_UPDATE_REPLY_TIMEOUT_MS } from '../../../../shared/online/hub-frames';
import type { UpdateStatus } from '../../../../shared/online/update-status';
import { isWithin } from '../../../base/limits/rate-gate';
import type { Logger } from '../../../base/logging/log';
import { withTimeLimit } from '../../../base/timing/time-limit';
import { createTimerSlot } from '../../../base/timing/timer-slot';
import type { Timers } from '../../../base/timing/timers';
import type { QuietSources } from '../unseen/quiet-sources';
import type { UpdateStateKeeper } from '../update-state';
import { type InstallWish, updateReport } from './update-report';

const IDLE_MIN_S = 5 * 60;
const IDLE_POLL_MS = 30_000;
const COUNTDOWN_MS = 30_000;
const REPROMPT_MIN_MS = 10 * 60_000;

export type DashboardRequestsDeps = {
  currentVersion: string;
  state: Pick<UpdateStateKeeper, 'status' | 'noteRequest' | 'onChange'>;
  check: () => Promise<unknown>;
  download: () => void;
  /** False: it did not come to it. Throws what the person should read. */
  install: () => Promise<boolean>;
  quiet: QuietSources;
  now: () => number;
  timers: Timers;
  log: Logger;
};
type Pending = { version: string; install: InstallWish; requestedAt: string };

export function createDashboardRequests(deps: DashboardRequestsDeps) {
  const { currentVersion, state, quiet, now, timers, log } = deps;
  const next = createTimerSlot(timers);
  let pending: Pending | null = null;
  let asked: { version: string; at: number } | null = null;
  let last: Pick<UpdateStatus, 'state' | 'version'> = state.status();

  const noteAsked = (version: string) => {
    asked = { version, at: now() };
  };
  function show({ install, requestedAt }: Pending, countdownUntil: string | null = null) {
    state.noteRequest({ install, requestedAt, countdownUntil });
  }
  function withdraw() {
    next.cancel();
    state.noteRequest(null);
  }

  /** Less than an update asks that nobody requested: somebody wants this one. In doubt it is not quiet. */
  function isQuiet(): boolean {
    try {
      const isInUse = quiet.idleSeconds() < IDLE_MIN_S;
      return !(isInUse || quiet.anyAudible() || quiet.liveViewActive() || quiet.transferActive());
    } catch (err) {
      log.warn('syarat diam tidak terbaca; pemasangan otomatis ditunda', { err });
      return false;
    }
  }

  function apply() {
    const { state: phase, version, remoteRequest } = state.status();
    if (!pending || phase !== 'downloaded' || version === null) return;
    if (pending.version !== version) pending = { ...pending, version };
    if (pending.install === 'when_idle') {
      if (remoteRequest?.countdownUntil) return;
      show(pending);
      return waitForQuiet(pending);
    }
    next.cancel();
    if (asked?.version === version && isWithin(asked.at, REPROMPT_MIN_MS, now())) {
      return log.info('dialog pembaruan dari dasbor tidak diulang (< 10 mnt untuk versi sama)', { version });
    }
    noteAsked(version);
    show(pending);
  }

  function waitForQuiet(request: Pending): void {
    if (!isQuiet()) {
      next.set(IDLE_POLL_MS, () => waitForQuiet(request));
      return;
    }
    log.info('syarat diam terpenuhi; hitung mundur pemasangan dimulai', { version: request.version });
    show(request, new Date(now() + COUNTDOWN_MS).toISOString());
    next.set(COUNTDOWN_MS, () => void endCountdown(request));
  }

  async function endCountdown(request: Pending) {
    if (!isQuiet()) {
      log.info('hitung mundur selesai tetapi PC tidak lagi diam; menunggu lagi');
      show(request);
      return waitForQuiet(request);
    }
    const isUnderWay = await install('when_idle').catch((err) => {
      log.warn('pemasangan pembaruan dari dasbor gagal', { err });
      return false;
    });
    if (!isUnderWay && pending === request) askLater(request);
  }

  /** It no longer installs by itself, and nobody is asked for a while. */
  function askLater(request: Pending) {
    pending = { ...request, install: 'ask' };
    noteAsked(request.version);
    withdraw();
  }

  async function install(origin: InstallWish): Promise<boolean> {
    const isUnderWay = await deps.install();
    log.info('pembaruan dari dasbor dipasang', { origin, ok: isUnderWay });
    return isUnderWay;
  }

  state.onChange(({ state: phase, version }) => {
    const hasMoved = phase !== last.state || version !== last.version;
    last = { state: phase, version };
    if (!hasMoved || !pending) return;
    if (phase === 'downloaded') apply();
    if (phase === 'error' || phase === 'not-available' || phase === 'disabled') {
      log.info('permintaan pembaruan dari dasbor diakhiri', { cause: `state:${phase}` });
      pending = null;
      withdraw();
    }
  });

  return Object.freeze({
    isPending: () => pending !== null,
    pendingInstall: () => pending?.install ?? null,

    async handle({ install: wish = 'ask' }: AppUpdatePayload): Promise<AppUpdateResult> {
      const isOnItsWay = () => ['downloading', 'downloaded'].includes(state.status().state);
      if (!isOnItsWay()) {
        const checking = deps.check().catch(() => {});
        await withTimeLimit(timers, APP_UPDATE_REPLY_TIMEOUT_MS, checking, () => {});
        if (state.status().state === 'available') deps.download();
      }
      const { version, state: phase } = state.status();
      if (!isOnItsWay() || version === null) return updateReport(state.status(), currentVersion);
      // Whoever was asked, or has stopped a countdown, is not overruled.
      const mode = pending?.version === version && pending.install === 'ask' ? 'ask' : wish;
      if (pending?.version !== version || pending.install !== mode) {
        withdraw();
        pending = { version, install: mode, requestedAt: new Date(now()).toISOString() };
      }
      log.info('permintaan pembaruan dari dasbor', { version, mode, state: phase });
      apply();
      return updateReport(state.status(), currentVersion, mode);
    },

    async respondRemote(choice: 'install' | 'later' | 'cancel') {
      const { state: phase, version } = state.status();
      if (choice === 'install') {
        if (phase !== 'downloaded') {
          return log.info('pasang dari dialog dasbor diabaikan: pembaruan belum siap', { state: phase });
        }
        next.cancel();
        if (!(await install(pending?.install ?? 'ask'))) withdraw();
      } else if (choice === 'cancel' && pending && phase === 'downloaded') {
        askLater(pending);
      } else {
        if (version !== null && choice === 'later') noteAsked(version);
        if (choice === 'later') pending = null;
        withdraw();
      }
    },
  });
}
