// Session transfer as the application sees it. This part holds the computer's key, so that others can send to it, and asks
// the server for news. The transfers themselves are loaded once there is one, or somebody wants one.
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { attempt, attemptAll } from '../../../shared/base/attempt';
import { createEndings } from '../../../shared/base/endings';
import { createEvent } from '../../../shared/base/event';
import { loadOnce } from '../../../shared/base/load-once';
import type { TransferAcceptInput, TransferSendInput } from '../../../shared/bridge/requests/transfer';
import type { TransferProgress, TransferStatus } from '../../../shared/online/transfer-status';
import { withTimeLimit } from '../../base/timing/time-limit';
import { createTimerSlot } from '../../base/timing/timer-slot';
import { createOwnComputerApi } from './api/own-computer-api';
import { createKeyRegistration } from './key-registration';
import { createRefreshing } from './refreshing';
import { createDeviceKeyStore, DEVICE_KEY_FILE } from './stores/device-key-store';
import { DEFAULT_TIMING, type OwnComputer, type TransferDeps } from './transfer-deps';
import type { Transfers } from './transfers';

/**
 * Answers the application's calls about session transfer and reports changes through two events.
 * The state shared here is `transfers`, which stays null until `open` has imported its module;
 * code that must not set off that load reads it with `?.` and a fallback. Calls such as send() and
 * accept() wait for `open` and then schedule a poll, while status() is put together from the key
 * store, the registration, the refreshing part and, once loaded, the transfers. load() belongs
 * before start(), so that the recovery passed on there finds its transfers, and stop() ends both
 * the listeners and the work under way.
 */
const CHANGE_DELAY_MS = 30;
const INCOMING_FRESH_WAIT_MS = 8_000;

export function createTransferService(deps: TransferDeps) {
  const { userData, secrets, account, hub, ownId, now, timers, log } = deps;
  const folder = join(userData, 'transfer');
  const changed = createEvent<TransferStatus>((err) => log.error('listener transfer gagal', { err }));
  const progressed = createEvent<TransferProgress>((err) => log.error('listener progres transfer gagal', { err }));
  const changeTimer = createTimerSlot(timers);
  const ends = createEndings();
  let transfers: Transfers | null = null;
  let isStopped = false;

  const own: OwnComputer = {
    timing: { ...DEFAULT_TIMING, ...deps.timing },
    deviceKeys: createDeviceKeyStore({ folder, secrets, now, log }),
    // `refreshing` is declared further down and itself takes `own.timing`, so the name is fetched
    // through a function. A call before that declaration has run would throw a ReferenceError.
    ownName: () => refreshing.ownName(),
    changed() {
      // Gathers bursts: calls at 0, 10 and 25 ms give one event at about 30 ms, with the status as
      // it is then. A waiting timer isn't pushed back, so a steady stream of changes can't hold
      // the event off.
      if (!changeTimer.isSet()) changeTimer.set(CHANGE_DELAY_MS, () => changed.emit(status()));
    },
    progress: progressed.emit,
  };
  const { deviceKeys } = own;
  const open = loadOnce(async () => {
    const { createTransfers } = await import('./transfers');
    transfers = createTransfers(deps, own);
    // stop() may have run during the import, when `transfers` was still null and there was nothing
    // for it to stop. The new transfers are then stopped here, before a caller gets them.
    if (isStopped) await transfers.stop();
    return transfers;
  });
  const common = { ownId, api: createOwnComputerApi(deps.api), timers, changed: own.changed, log };
  const registration = createKeyRegistration({ ...common, deviceKeys });
  const refreshing = createRefreshing({
    ...common,
    timing: own.timing,
    registration,
    // Passed as a function because the variable is null now and filled in later; a plain value
    // would stay null for good.
    transfers: () => transfers,
    openTransfers: open,
  });

  function status(): TransferStatus {
    // Being signed out outranks missing secure storage, and the key is loaded only when neither
    // applies. With a reason set, `deviceKey` is therefore null.
    const reason = ownId() === null ? 'signed_out' : deviceKeys.available() ? null : 'secure_storage';
    const key = reason === null ? deviceKeys.load(ownId()) : null;
    // The server's count stands in until a list was read. With 3 counted and nothing loaded the
    // status says 3; once a list was read and 1 is pending, it says 1.
    const counted = refreshing.incomingCount();
    return {
      available: reason === null,
      reason,
      deviceKey: key && { fingerprint: key.fingerprint, registered: registration.isRegistered(key.publicKeyB64) },
      incomingCount: transfers?.incomingCount(counted) ?? counted,
      outgoing: transfers?.outgoing() ?? [],
      attention: transfers?.attention() ?? null,
    };
  }

  function forgetSignIn() {
    registration.forget();
    refreshing.forget();
    transfers?.forgetIncoming();
  }

  function followAccount() {
    let knownId = ownId();
    return account.onChange(() => {
      // An account event can come without a change of owner. Going on regardless would throw away
      // the registration and the incoming list each time.
      if (ownId() === knownId) return;
      knownId = ownId();
      forgetSignIn();
      // Only a sign-out removes the key here. A failed removal is logged, so the refresh below
      // still runs.
      if (knownId === null) {
        attempt(deviceKeys.remove, (err) => log.warn('kunci perangkat transfer gagal dihapus', { err }));
      }
      // Has to follow forgetSignIn(), which would otherwise wipe what the new refresh brings in.
      void refreshing.refreshNow();
    });
  }

  return Object.freeze({
    status,
    onChange: changed.on,
    onProgress: progressed.on,
    refreshNow: refreshing.refreshNow,

    /** Sessions from another computer are on their way in. */
    isImporting: () => transfers?.isImporting() ?? false,
    history: async () => transfers?.history() ?? [],
    async peers() {
      // Not awaited, so the list of computers doesn't wait for this computer's key to be
      // registered.
      void registration.ensure();
      return (await open()).peers();
    },
    trustPeer: async (id: string, fingerprint: string) => (await open()).trustPeer(id, fingerprint),
    async send(input: TransferSendInput) {
      const transfer = await (await open()).send(input);
      // Reached only when the send succeeded; a refusal goes to the caller and schedules no poll.
      refreshing.schedulePoll();
      return transfer;
    },
    cancel: async (ref: string) => (await open()).cancel(ref),
    async incoming() {
      if (ownId() === null) return [];
      // Loaded transfers reread the list only if it has aged, whereas without them a full refresh
      // is asked for, which is able to load them.
      const news = transfers ? transfers.updateIncoming() : refreshing.refreshNow();
      // A slow server holds the answer up for 8 seconds at most. After that the caller gets the
      // list as far as it is known.
      await withTimeLimit(timers, INCOMING_FRESH_WAIT_MS, news, () => {});
      // Read again after the wait, since the refresh may have filled `transfers` in meanwhile.
      return transfers?.incoming() ?? [];
    },
    async accept(id: string, input: TransferAcceptInput) {
      const transfer = await (await open()).accept(id, input);
      refreshing.schedulePoll();
      return transfer;
    },
    reject: async (id: string) => (await open()).reject(id),

    async clearLocalData() {
      await attemptAll([deviceKeys.remove, forgetSignIn, () => transfers?.clearLocalData()]);
      log.info('data transfer lokal dihapus');
    },

    /** Before any view is made: a service on its way must not open, and change what was packaged. */
    async load() {
      // A folder that can't be read, such as one not made yet, counts as empty.
      const stored = attempt(
        () => readdirSync(folder),
        () => [],
      );
      // The key file alone is no sign of a transfer. Any other name in the folder means something
      // was left behind, so the transfers are loaded at once.
      if (stored.some((name) => name !== DEVICE_KEY_FILE)) await open();
    },
    start() {
      ends.add(
        followAccount(),
        account.onDesktopMe(({ incomingTransfers, deviceKey }) => {
          void refreshing.refreshNow({ incomingTransfers, deviceKeyPublicKey: deviceKey?.public_key ?? null });
        }),
        hub.onAccountChanged(refreshing.expectHint),
      );
      // `transfers` is looked up when the callback runs. If nothing was loaded by then, there is
      // nothing to recover and it simply resolves.
      refreshing.start(async () => transfers?.recover());
    },
    async stop() {
      // Set before the first await, so that an `open` still importing sees it and stops what it
      // creates.
      isStopped = true;
      ends.endAll();
      refreshing.stop();
      await transfers?.stop();
      // Comes last because transfers that are winding down can still call changed() and set the
      // timer again.
      changeTimer.cancel();
    },
  });
}
