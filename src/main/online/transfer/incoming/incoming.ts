// The receiving side: carries out the user's decision about each transfer, one import at a time.
import type { TransferAcceptInput } from '../../../../shared/bridge/requests/transfer';
import { isAwaitingImport, type TransferPhase } from '../../../../shared/online/transfer-status';
import { apiErrorMeta, hasStatus, isTransient } from '../api/api-error';
import { throwIfAborted } from '../cancellation';
import type { Manifest } from '../package/manifest';
import { PackageError } from '../package/package-errors';
import type { TransferJournal } from '../stores/transfer-journal';
import type { OwnComputer } from '../transfer-deps';
import { coreError, errorCodeOf, errorFor, errorOf, requestError, transferError } from '../transfer-errors';
import { createTurns } from '../turns';
import { createEnvelopes, type EnvelopesDeps, KeyUnavailableError } from './envelope';
import { createImportEndings, type ImportEndingsDeps } from './import-endings';
import type { ImportRunDeps } from './import-run';
import { createInbox, type InboxDeps } from './inbox';
import { historyEntryOf, type Item, newItem, viewOf } from './items';
import { planTargets, type TargetPlan, type TargetPlanDeps } from './target-plan';

/**
 * Turns the user's accept or reject into work on the inbox items. accept checks the choice, tells
 * the server, and starts run as a turn under the transfer's id. run settles whatever the import
 * journal still holds, performs the import, and ends either by settling its own journal record or
 * in fail. settleJournal is shared with recoverImport, which runs it under a turn key of its own
 * when no other turn exists.
 */
const JOURNAL_TURN = 'journal';
/**
 * The server no longer lets this transfer be changed, so callers look up or record its end instead
 * of retrying.
 */
const isClosedAtServer = (error: unknown) => hasStatus(error, 404, 409, 410);

/** What its parts need. */
export type IncomingDeps = EnvelopesDeps &
  TargetPlanDeps &
  Omit<InboxDeps & ImportEndingsDeps & ImportRunDeps, 'envelopes' | 'endings' | 'isImporting'> &
  Pick<OwnComputer, 'progress'> & { journal: TransferJournal };

export function createIncoming(deps: IncomingDeps) {
  const { api, journal, importJournal, registry, changed, progress, text, nowIso, log } = deps;
  const envelopes = createEnvelopes(deps);
  const endings = createImportEndings({ ...deps, envelopes });
  const turns = createTurns(changed, (error) => log.error('impor transfer gagal tak terduga', apiErrorMeta(error)));
  // Having a turn is what counts as importing, so refresh skips exactly the ids that accept has
  // started.
  const inbox = createInbox({ ...deps, envelopes, isImporting: turns.has });

  function need(id: string) {
    const item = inbox.get(id);
    if (!item) throw coreError(text, 'not_found', 'err.transferNotFound');
    return item;
  }

  function tell(
    item: Item,
    phase: TransferPhase,
    bytesDone = item.transfer.total_bytes,
    bytesTotal = item.transfer.total_bytes,
  ) {
    // Listeners of the whole state hear only of a new phase, while progress goes out on every
    // call. The default byte counts report a full bar; accept passes 0 to start an empty one.
    if (item.phase !== phase) changed();
    item.phase = phase;
    progress({ key: item.transfer.id, direction: 'incoming', phase, bytesDone, bytesTotal, serviceId: null });
  }

  /** Ends whatever import the journal still names. Fails while the sender cannot be told of it. */
  async function settleJournal(signal: AbortSignal) {
    const record = importJournal.read();
    if (!record) return;
    const { transferId, instanceIds } = record;
    // Without a commit the import did not take effect as a whole, so it is undone and the transfer
    // is neither acknowledged nor forgotten.
    if (!record.committed) {
      log.warn('impor transfer terputus; rollback', { transferId });
      return endings.rollBack(record);
    }
    await endings.removeReplaced(record);
    // An error here ends the call before the forget and the history entry below.
    const transfer = await endings.acknowledge(record, signal);
    await inbox.forget(transferId, { isDecided: true });
    // run records a finished import before it settles, so this usually finds the entry. It is
    // missing when the application closed between the commit and the record.
    if (!transfer || journal.history().some(({ id, status }) => id === transferId && status === 'imported')) return;
    log.info('menyelesaikan impor transfer yang sudah di-commit sebelum aplikasi tertutup', { transferId });
    const entry = historyEntryOf(newItem(transfer), { status: 'imported', reason: null, finishedAt: nowIso() });
    // The item made from the bare transfer has no manifest and would yield no names, so they come
    // from the registry. An id that is no longer there is left out.
    journal.addHistory({ ...entry, serviceNames: instanceIds.flatMap((id) => registry.get(id)?.name ?? []) });
  }

  async function fail(item: Item, error: unknown, signal: AbortSignal) {
    const { id } = item.transfer;
    item.phase = null;
    // An abort is no outcome: nothing is recorded or sent, and the item is left without a phase.
    if (signal.aborted) return;
    // These can pass by themselves, so the item stays in the inbox with its error and can be
    // accepted again.
    if (error instanceof KeyUnavailableError || isTransient(error) || errorCodeOf(error) === 'signed_out') {
      item.error = error instanceof KeyUnavailableError ? errorFor(text, 'secure_storage') : errorOf(text, error);
      item.isNotified = false; // it waits again
      return log.info('unduhan transfer masuk tertunda', { id, ...apiErrorMeta(error) });
    }
    if (isClosedAtServer(error)) {
      item.phase = 'failed';
      item.error = errorOf(text, error);
      // The server already has an end for it, so that one is recorded and no failed ack is sent.
      await inbox.recordFinal(item);
    } else {
      const reason = error instanceof PackageError ? error.reason : 'import_failed';
      // The user and the server may be told different things. A full disk that is not a
      // PackageError shows as disk_full here, while the reason sent and recorded is import_failed.
      item.error = errorFor(text, errorCodeOf(error) === 'disk_full' ? 'disk_full' : reason);
      log.warn('impor transfer masuk gagal; rollback', { id, reason, ...apiErrorMeta(error) });
      await inbox.recordFailure(item, reason);
    }
    // Both branches have already set the phase to failed, so this only sends the progress event;
    // forget then announces the change.
    tell(item, 'failed');
    await inbox.forget(id);
  }

  async function run(item: Item, manifest: Manifest, plan: TargetPlan, signal: AbortSignal) {
    const { transfer } = item;
    try {
      throwIfAborted(signal);
      // Inside the try on purpose: when an earlier import cannot be settled, this one does not
      // start, and fail decides whether it waits or ends.
      await settleJournal(signal); // it holds one import only
      const { runImport } = await import('./import-run');
      await runImport(
        { ...deps, envelopes, endings },
        {
          transfer,
          manifest,
          plan,
          signal,
          onProgress: (...progress) => tell(item, ...progress),
        },
      );
    } catch (error) {
      return fail(item, error, signal);
    }
    // Must precede settleJournal, which looks for this entry and would otherwise add a second one.
    inbox.record(item, 'imported');
    await settleJournal(signal).catch(() => {}); // each refresh tries again
    log.info('transfer masuk diimpor', { id: transfer.id, services: plan.length });
    tell(item, 'done');
    // Needed even though settleJournal forgets too, because that call may have failed before it
    // got there.
    await inbox.forget(transfer.id, { isDecided: true });
  }

  return Object.freeze({
    list: () => inbox.all().map(viewOf),
    pendingCount: () =>
      inbox
        .all()
        .filter(({ transfer, manifest }) => manifest && isAwaitingImport(transfer.status) && !turns.has(transfer.id))
        .length,
    attention: inbox.attention,
    refresh: inbox.refresh,
    clear: inbox.clear,
    /** Also while the sender has not heard of the end. */
    isImporting: () => turns.keys().length > 0 || importJournal.read() !== null,
    stop: turns.abortAll,

    /** At the start, and again for as long as a sender waits for its proof. */
    async recoverImport() {
      // While a turn exists, an uncommitted record may belong to the import in progress, and
      // settling it from here would roll that import back.
      if (turns.keys().length === 0 && importJournal.read())
        await turns.start(JOURNAL_TURN, (signal) => settleJournal(signal).catch(() => {}));
    },

    async accept(id: string, input: TransferAcceptInput) {
      const item = need(id);
      if (turns.has(id)) return viewOf(item);
      if (!isAwaitingImport(item.transfer.status)) throw coreError(text, 'invalid_argument', 'err.notWaiting');
      if (!envelopes.canOpen()) throw transferError(text, 'secure_storage');
      // The manifest may be missing because the keyring was unavailable at the last refresh, so it
      // gets another try now.
      if (!item.manifest && item.phase !== 'failed') await inbox.open(item);
      const { manifest } = item;
      if (!manifest) throw coreError(text, 'invalid_argument', 'err.manifestMissing');
      const plan = planTargets(deps, manifest, input);

      // A transfer interrupted after it was accepted has a later status and needs no second ack;
      // it goes straight to the start.
      if (item.transfer.status === 'ready') {
        const { status } = await api.ack(id, { outcome: 'accepted' }).catch(async (error) => {
          if (!isClosedAtServer(error)) throw requestError(text, error);
          await inbox.recordFinal(item);
          await inbox.forget(id);
          throw coreError(text, 'not_found', 'err.withdrawn');
        });
        item.transfer = { ...item.transfer, status };
      }
      // The ack took time. The item may have been forgotten, in which case need throws, or another
      // accept may have started the turn already.
      if (need(id) === item && !turns.has(id)) {
        item.error = null;
        // Not awaited: accept answers once the import has started, and its outcome arrives through
        // progress and the item.
        void turns.start(id, (signal) => run(item, manifest, plan, signal));
        tell(item, 'downloading', 0);
      }
      return viewOf(item);
    },

    async reject(id: string) {
      const item = need(id);
      // The import has to stop before the server hears of a rejection, or it could still commit
      // afterwards.
      await turns.abort(id);
      if (item.phase === 'done') return; // it was past its commit
      const { status, status_reason: reason } = await api.reject(id).catch((error) => {
        // Falls back to the last known transfer when even the lookup fails, so that the rejection
        // still completes here.
        if (isClosedAtServer(error)) return api.get(id).catch(() => item.transfer);
        throw requestError(text, error);
      });
      // The server's own end takes precedence. If it answers canceled, that is recorded; if the
      // status still awaits import, as with the fallback above, rejected is.
      inbox.record(item, isAwaitingImport(status) ? 'rejected' : status, reason);
      await inbox.forget(id, { isDecided: true });
    },
  });
}
