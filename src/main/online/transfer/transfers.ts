// The transfers in both directions, and the user's other computers. Loaded once there is a transfer, or somebody wants one.
import { join } from 'node:path';
import { attemptAll } from '../../../shared/base/attempt';
import { apiErrorMeta } from './api/api-error';
import { createTransferApi } from './api/transfer-api';
import { createIncoming } from './incoming/incoming';
import { createOutgoing } from './outgoing/outgoing';
import { createPeers } from './peers';
import { throttleProgress } from './progress-throttle';
import { createRetry } from './retry';
import { createImportJournal } from './stores/import-journal';
import { createPeerPins } from './stores/peer-pins';
import { createTmpFolders } from './stores/tmp-folders';
import { createTransferJournal } from './stores/transfer-journal';
import type { OwnComputer, TransferDeps } from './transfer-deps';
import { transferError } from './transfer-errors';
import { type TransferText, transferText } from './transfer-texts';

/**
 * Builds the sending and receiving sides over one set of journals, folders and helpers, and offers
 * them as a single object. Operations that need an account pass through `signedIn`, which refuses
 * them when nobody is signed in. News arrives through refresh(), which first settles an
 * interrupted import, then rereads the incoming list if there is cause, then polls what was sent.
 * `listedAtMs` records the last successful reading and decides both whether the list is fresh and
 * whether the server's count still matters.
 */
const INCOMING_FRESH_MS = 5_000;
/**
 * Subtracting this from any clock reading gives Infinity, so a list that was never read is always
 * too old, with no special case.
 */
const NEVER = Number.NEGATIVE_INFINITY;

export type Transfers = ReturnType<typeof createTransfers>;

export function createTransfers(deps: TransferDeps, own: OwnComputer) {
  const { userData, app, platform, ownId, registry, runtime, views, lock, network } = deps;
  const { isSyncOn, notify, focusApp, lang, now, timers, log } = deps;
  const { timing, deviceKeys, ownName, changed } = own;
  const place = { folder: join(userData, 'transfer'), log, now };
  const [journal, importJournal] = [createTransferJournal(place), createImportJournal(place)];
  const [pins, tmp] = [createPeerPins(place), createTmpFolders(place)];
  const api = createTransferApi(deps.api);
  // The language is asked for on each call, so a change of language needs no restart.
  const text: TransferText = (key, params) => transferText(lang(), key, params);
  const peers = createPeers({ api, pins, text });
  const common = {
    api,
    journal,
    tmp,
    registry,
    runtime,
    platform,
    network,
    lock,
    ownId,
    deviceKeys,
    notify,
    focusApp,
    changed,
    progress: throttleProgress(timers, own.progress),
    retry: createRetry({ timers, timing }),
    text,
    nowIso: () => new Date(now()).toISOString(),
    log,
  };
  const outgoing = createOutgoing({ ...common, peers, pins, app, ownName, views, isSyncOn, timers, timing });
  const incoming = createIncoming({ ...common, importJournal, now });
  let listedAtMs = NEVER;

  async function fetchIncoming() {
    try {
      await incoming.refresh();
      // Set only after a successful reading. A failure is logged and leaves the old time, so the
      // next request tries again instead of taking the list for fresh.
      listedAtMs = timers.monotonicMs();
    } catch (error) {
      log.debug('daftar transfer masuk gagal dibaca', apiErrorMeta(error));
    }
  }

  function forgetIncoming() {
    // Without this reset, the next account's count would be ignored and its list could pass as
    // fresh for up to 5 seconds.
    listedAtMs = NEVER;
    incoming.clear();
  }

  const signedIn =
    <Args extends unknown[], Answer>(operation: (...args: Args) => Promise<Answer>) =>
    async (...args: Args) => {
      // Checked at the time of the call, as the account can change after the wrapping. Being
      // inside an async function, the refusal arrives as a rejected promise. `cancel` isn't
      // wrapped, so this check doesn't hold it back after a sign-out.
      if (ownId() === null) throw transferError(text, 'signed_out');
      return operation(...args);
    };

  return Object.freeze({
    outgoing: outgoing.list,
    history: journal.history,
    attention: () => incoming.attention() ?? null,
    isImporting: incoming.isImporting,
    /** Until a list was read, those that the server has counted. */
    incomingCount: (counted: number) => Math.max(incoming.pendingCount(), listedAtMs === NEVER ? counted : 0),

    peers: signedIn(peers.list),
    trustPeer: signedIn(peers.trust),
    send: signedIn(outgoing.send),
    cancel: outgoing.cancel,

    incoming: incoming.list,
    async updateIncoming() {
      // A list read at 10,000 ms is kept at 15,000 and reread at 15,001. The monotonic clock keeps
      // changes to the system time out of this.
      if (timers.monotonicMs() - listedAtMs > INCOMING_FRESH_MS) await fetchIncoming();
    },
    accept: signedIn(incoming.accept),
    reject: signedIn(incoming.reject),

    /** After a start: finishes or undoes what was interrupted. */
    async recover() {
      // Each recovery catches its own error, so a failed import doesn't keep outgoing transfers
      // from being recovered.
      await incoming.recoverImport().catch((err) => log.error('pemulihan impor transfer gagal', { err }));
      await outgoing.recover().catch((err) => log.error('pemulihan transfer keluar gagal', { err }));
      // Runs after both recoveries, because its test reads the journal as they left it.
      await tmp.sweep((localId) => journal.getOutgoing(localId) !== undefined);
    },
    async refresh({ mayHaveIncoming }: { mayHaveIncoming: boolean }) {
      // An error here ends the refresh: neither the list nor the outgoing transfers are looked at
      // this time.
      await incoming.recoverImport();
      // A list with entries is reread even without a hint, or transfers that are gone from the
      // server would stay in it. fetchIncoming() swallows its errors, so the poll below still
      // happens.
      if (mayHaveIncoming || incoming.list().length > 0) await fetchIncoming();
      await outgoing.poll();
    },

    forgetIncoming,
    /** What runs winds down at its next step, and takes its folder with it. */
    clearLocalData: () =>
      attemptAll([
        journal.clear,
        pins.clear,
        incoming.stop, // an import would bring the former owner's services back
        importJournal.clear,
        () => tmp.removeAllBut(outgoing.runningKeys()),
      ]),
    async stop() {
      await Promise.all([outgoing.stop(), incoming.stop()]);
      // Written out only after both directions have stopped, so that their last changes are
      // included.
      journal.flush();
      pins.flush();
    },
  });
}
