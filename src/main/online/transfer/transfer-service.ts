// Session transfer as the application sees it: the user's requests, the status, and when the server is asked for news.
import { join } from 'node:path';
import { createEndings } from '../../../shared/base/endings';
import { createEvent } from '../../../shared/base/event';
import type { TransferAcceptInput, TransferSendInput } from '../../../shared/bridge/requests/transfer';
import type { TransferProgress, TransferStatus } from '../../../shared/online/transfer-status';
import { withTimeLimit } from '../../base/timing/time-limit';
import { createTimerSlot } from '../../base/timing/timer-slot';
import { ownKey } from './incoming/envelope';
import { createIncoming } from './incoming/incoming';
import { createKeyRegistration } from './key-registration';
import { createOutgoing } from './outgoing/outgoing';
import { fetchPeer, fetchPeers, viewOfPeer } from './peers';
import { throttleProgress } from './progress-throttle';
import { createRefreshing } from './refreshing';
import { createDeviceKeyStore } from './stores/device-key-store';
import { createImportJournal } from './stores/import-journal';
import { createPeerPins } from './stores/peer-pins';
import { createTmpFolders } from './stores/tmp-folders';
import { createTransferJournal } from './stores/transfer-journal';
import { DEFAULT_TIMING, type TransferContext, type TransferDeps } from './transfer-context';
import { transferError } from './transfer-errors';
import { transferText } from './transfer-texts';

const CHANGE_DELAY_MS = 30;
const INCOMING_FRESH_WAIT_MS = 8_000;

export function createTransferService(deps: TransferDeps) {
  const { userData, secrets, account, hub, ownId, lang, now, timers, log } = deps;
  const place = { folder: join(userData, 'transfer'), log, now };
  const changed = createEvent<TransferStatus>((err) => log.error('listener transfer gagal', { err }));
  const progressed = createEvent<TransferProgress>((err) => log.error('listener progres transfer gagal', { err }));
  const changeTimer = createTimerSlot(timers);
  const ends = createEndings();

  const context: TransferContext = {
    ...deps,
    timing: { ...DEFAULT_TIMING, ...deps.timing },
    deviceKeys: createDeviceKeyStore({ ...place, secrets }),
    pins: createPeerPins(place),
    journal: createTransferJournal(place),
    importJournal: createImportJournal(place),
    tmp: createTmpFolders(place),
    ownName: () => refreshing.ownName(),
    text: (key, params) => transferText(lang(), key, params),
    nowIso: () => new Date(now()).toISOString(),
    changed() {
      if (!changeTimer.isSet()) changeTimer.set(CHANGE_DELAY_MS, () => changed.emit(status()));
    },
    progress: throttleProgress(timers, progressed.emit),
  };
  const { deviceKeys, pins, journal, importJournal, tmp } = context;
  const outgoing = createOutgoing(context);
  const incoming = createIncoming(context);
  const registration = createKeyRegistration(context);
  const refreshing = createRefreshing(context, { incoming, outgoing, registration });

  function status(): TransferStatus {
    const reason = ownId() === null ? 'signed_out' : deviceKeys.available() ? null : 'secure_storage';
    const key = reason === null ? ownKey(context) : null;
    return {
      available: reason === null,
      reason,
      deviceKey: key && { fingerprint: key.fingerprint, registered: registration.isRegistered(key.publicKeyB64) },
      incomingCount: Math.max(incoming.pendingCount(), refreshing.unlistedCount()),
      outgoing: outgoing.list(),
      attention: incoming.attention() ?? null,
    };
  }

  const signedIn =
    <Args extends unknown[], Answer>(operation: (...args: Args) => Promise<Answer>) =>
    async (...args: Args) => {
      if (ownId() === null) throw transferError(context, 'signed_out');
      return operation(...args);
    };

  function forgetSignIn() {
    registration.forget();
    refreshing.forget();
    incoming.clear();
  }

  function followAccount() {
    let knownId = ownId();
    return account.onChange(() => {
      if (ownId() === knownId) return;
      knownId = ownId();
      forgetSignIn();
      if (knownId === null) deviceKeys.remove();
      void refreshing.refreshNow();
    });
  }

  async function recover() {
    await incoming.recoverImport().catch((err) => log.error('pemulihan impor transfer gagal', { err }));
    await outgoing.recover().catch((err) => log.error('pemulihan transfer keluar gagal', { err }));
    await tmp.sweep((localId) => journal.getOutgoing(localId) !== undefined);
  }

  return Object.freeze({
    status,
    onChange: changed.on,
    onProgress: progressed.on,
    history: journal.history,
    refreshNow: refreshing.refreshNow,

    peers: signedIn(async () => {
      void registration.ensure();
      return (await fetchPeers(context)).map((peer) => viewOfPeer(context, peer));
    }),
    trustPeer: signedIn(async (id: string, compared: string) => {
      const { peer, fingerprint } = await fetchPeer(context, id);
      if (fingerprint !== compared) throw transferError(context, 'peer_key_changed');
      pins.trust(id, fingerprint);
      return viewOfPeer(context, peer);
    }),
    send: signedIn(async (input: TransferSendInput) => {
      const transfer = await outgoing.send(input);
      refreshing.schedulePoll();
      return transfer;
    }),
    cancel: outgoing.cancel,

    async incoming() {
      if (ownId() === null) return [];
      if (!refreshing.isListFresh())
        await withTimeLimit(timers, INCOMING_FRESH_WAIT_MS, refreshing.fetchIncoming(), () => {});
      return incoming.list();
    },
    accept: signedIn((id: string, input: TransferAcceptInput) => incoming.accept(id, input)),
    reject: signedIn(incoming.reject),

    /** What runs winds down at its next step, and takes its folder with it. */
    async clearLocalData() {
      journal.clear();
      pins.clear();
      deviceKeys.remove();
      forgetSignIn();
      await incoming.stop(); // an import would bring the former owner's services back
      importJournal.clear();
      await tmp.removeAllBut(outgoing.runningKeys());
      log.info('data transfer lokal dihapus');
    },

    start() {
      ends.add(
        followAccount(),
        account.onDesktopMe(({ incomingTransfers, deviceKey }) => {
          void refreshing.refreshNow({ incomingTransfers, deviceKeyPublicKey: deviceKey?.public_key ?? null });
        }),
        hub.onAccountChanged(refreshing.expectHint),
      );
      refreshing.start(recover);
    },
    async stop() {
      ends.endAll();
      refreshing.stop();
      await Promise.all([outgoing.stop(), incoming.stop()]);
      changeTimer.cancel();
      journal.flush();
      pins.flush();
    },
  });
}
