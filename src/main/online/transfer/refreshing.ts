// Asks the server what has become of the key and of all transfers: on a hint, and now and then without one.
import { createTimerSlot } from '../../base/timing/timer-slot';
import { apiErrorMeta } from './api/api-error';
import type { OwnComputerApi } from './api/own-computer-api';
import type { createKeyRegistration } from './key-registration';
import type { OwnComputer, TransferDeps } from './transfer-deps';
import type { Transfers } from './transfers';

/** What the account has just read about this computer. */
export type RefreshHint = { incomingTransfers: number; deviceKeyPublicKey: string | null };
export type RefreshingDeps = Pick<TransferDeps, 'ownId' | 'timers' | 'log'> &
  Pick<OwnComputer, 'timing' | 'changed'> & {
    api: Pick<OwnComputerApi, 'me'>;
    registration: Pick<ReturnType<typeof createKeyRegistration>, 'ensure'>;
    /** Null as long as there was no need for them. */
    transfers: () => Pick<Transfers, 'outgoing' | 'isImporting' | 'refresh'> | null;
    openTransfers: () => Promise<Pick<Transfers, 'refresh'>>;
  };

const OWN_ME_MIN_INTERVAL_MS = 15_000;
const HUB_FALLBACK_MS = 3_000;
const NEVER = Number.NEGATIVE_INFINITY;

export function createRefreshing(deps: RefreshingDeps) {
  const { api, ownId, registration, transfers, openTransfers, timers, timing, changed, log } = deps;
  const [poll, fallback] = [createTimerSlot(timers), createTimerSlot(timers)];
  let known = { ownName: 'PC', incomingCount: 0, ownMeAtMs: NEVER };
  const nothingKnown = { ...known };
  let isActive = false;
  let running: Promise<void> | null = null;
  let runsAgain = false;
  let pendingHint: RefreshHint | undefined;

  /** As long as the transfers are not loaded, nothing but this count tells of a new one. */
  async function readOwnHint(): Promise<RefreshHint | undefined> {
    if (transfers() && timers.monotonicMs() - known.ownMeAtMs < OWN_ME_MIN_INTERVAL_MS) return undefined;
    known.ownMeAtMs = timers.monotonicMs();
    const me = await api.me().catch((error) => log.debug('profil desktop gagal dibaca', apiErrorMeta(error)));
    if (!me) return undefined;
    known.ownName = me.desktop_client.name;
    return { incomingTransfers: me.incoming_transfers, deviceKeyPublicKey: me.device_key?.public_key ?? null };
  }

  async function doRefresh(given: RefreshHint | undefined) {
    if (ownId() === null) return;
    const hint = given ?? (await readOwnHint());
    if (hint) known.incomingCount = hint.incomingTransfers;
    await registration.ensure(hint?.deviceKeyPublicKey);
    const loaded = hint && hint.incomingTransfers > 0 ? await openTransfers() : transfers();
    await loaded?.refresh({ mayHaveIncoming: hint?.incomingTransfers !== 0 });
  }

  function schedulePoll() {
    if (!isActive || ownId() === null) return poll.cancel();
    const open = transfers();
    const isUnderWay = open !== null && (open.outgoing().length > 0 || open.isImporting());
    poll.set(isUnderWay ? timing.pollOutgoingMs : timing.pollIncomingMs, () => refreshNow());
  }

  async function runRefreshes(first?: () => Promise<void>) {
    await first?.().catch((err) => log.error('start modul transfer gagal', { err }));
    do {
      const hint = pendingHint;
      pendingHint = undefined;
      runsAgain = false;
      await doRefresh(hint).catch((error) => log.error('refresh transfer gagal', apiErrorMeta(error)));
      changed();
    } while (runsAgain && isActive);
    running = null;
    schedulePoll();
  }

  /** Whoever asks during a refresh gets one more, with the newest hint. */
  function refreshNow(hint?: RefreshHint): Promise<void> {
    if (hint) fallback.cancel();
    pendingHint = hint ?? pendingHint;
    if (running) runsAgain = true;
    else if (isActive) running = runRefreshes();
    return running ?? Promise.resolve();
  }

  return Object.freeze({
    refreshNow,
    schedulePoll,
    ownName: () => known.ownName,
    /** As the server last said. */
    incomingCount: () => known.incomingCount,
    /** The account hears the same news, and usually brings a hint in time. */
    expectHint: () => fallback.set(HUB_FALLBACK_MS, () => refreshNow()),
    forget() {
      known = { ...nothingKnown };
      pendingHint = undefined;
    },
    start(recover: () => Promise<void>) {
      isActive = true;
      running = runRefreshes(recover);
    },
    stop() {
      isActive = false;
      poll.cancel();
      fallback.cancel();
    },
  });
}
