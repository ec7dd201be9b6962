// Asks the server what has become of the key and of all transfers: on a hint, and now and then without one.
import { createTimerSlot } from '../../base/timing/timer-slot';
import { apiErrorMeta } from './api/api-error';
import type { createIncoming } from './incoming/incoming';
import type { createKeyRegistration } from './key-registration';
import type { createOutgoing } from './outgoing/outgoing';
import type { TransferContext } from './transfer-context';

/** What the account has just read about this computer. */
export type RefreshHint = { incomingTransfers: number; deviceKeyPublicKey: string | null };
export type Refreshed = {
  incoming: Pick<ReturnType<typeof createIncoming>, 'list' | 'refresh' | 'recoverImport'>;
  outgoing: Pick<ReturnType<typeof createOutgoing>, 'list' | 'poll'>;
  registration: Pick<ReturnType<typeof createKeyRegistration>, 'ensure'>;
};

const OWN_ME_MIN_INTERVAL_MS = 15_000;
const HUB_FALLBACK_MS = 3_000;
const INCOMING_FRESH_MS = 5_000;
const NEVER = Number.NEGATIVE_INFINITY;

export function createRefreshing(
  { api, ownId, timers, timing, changed, log }: TransferContext,
  { incoming, outgoing, registration }: Refreshed,
) {
  const [poll, fallback] = [createTimerSlot(timers), createTimerSlot(timers)];
  let known = { ownName: 'PC', hintedCount: 0, ownMeAtMs: NEVER, listedAtMs: NEVER };
  const nothingKnown = { ...known };
  let isActive = false;
  let running: Promise<void> | null = null;
  let runsAgain = false;
  let pendingHint: RefreshHint | undefined;

  async function readOwnHint(): Promise<RefreshHint | undefined> {
    if (timers.monotonicMs() - known.ownMeAtMs < OWN_ME_MIN_INTERVAL_MS) return undefined;
    known.ownMeAtMs = timers.monotonicMs();
    const me = await api.me().catch((error) => log.debug('profil desktop gagal dibaca', apiErrorMeta(error)));
    if (!me) return undefined;
    known.ownName = me.desktop_client.name;
    return { incomingTransfers: me.incoming_transfers, deviceKeyPublicKey: me.device_key?.public_key ?? null };
  }

  async function fetchIncoming() {
    try {
      await incoming.refresh();
      known.listedAtMs = timers.monotonicMs();
    } catch (error) {
      log.debug('daftar transfer masuk gagal dibaca', apiErrorMeta(error));
    }
  }

  async function doRefresh(given: RefreshHint | undefined) {
    if (ownId() === null) return;
    const hint = given ?? (await readOwnHint());
    if (hint) known.hintedCount = hint.incomingTransfers;
    await registration.ensure(hint?.deviceKeyPublicKey);
    await incoming.recoverImport();
    if (!hint || hint.incomingTransfers > 0 || incoming.list().length > 0) await fetchIncoming();
    await outgoing.poll();
  }

  function schedulePoll() {
    if (!isActive || ownId() === null) return poll.cancel();
    poll.set(outgoing.list().length > 0 ? timing.pollOutgoingMs : timing.pollIncomingMs, () => refreshNow());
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
    fetchIncoming,
    ownName: () => known.ownName,
    isListFresh: () => timers.monotonicMs() - known.listedAtMs <= INCOMING_FRESH_MS,
    /** Those that a hint has counted, as long as no list has been read. */
    unlistedCount: () => (known.listedAtMs === NEVER ? known.hintedCount : 0),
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
