// The ends of an outgoing transfer. Only one of them deletes anything: a move whose receiver has proven its import.
import { attempt } from '../../../../shared/base/attempt';
import { isFinalState, type TransferState } from '../../../../shared/online/transfer-status';
import { apiErrorMeta, hasStatus } from '../api/api-error';
import type { TransferApi } from '../api/transfer-api';
import type { Transfer } from '../api/wire-formats';
import { namesForNotice } from '../notice-names';
import { importProofMatches } from '../sealing/import-proof';
import type { TmpFolders } from '../stores/tmp-folders';
import type { OutgoingRecord, TransferJournal } from '../stores/transfer-journal';
import type { OwnComputer, TransferDeps } from '../transfer-deps';
import { errorFor, errorOf } from '../transfer-errors';
import type { TransferText } from '../transfer-texts';
import type { Records } from './records';

/**
 * Brings an outgoing transfer to its end and moves it from the open records to the history. Final
 * statuses from the server enter through finishRemote, local failures through failLocal, and both
 * lead to close. A move reported as imported takes the detour through finishMove, which checks the
 * proof and deletes the source before closing. The journal's open record is the shared state: once
 * it is gone, further calls for that transfer have no effect on the history.
 */
export type ClosingDeps = Pick<
  TransferDeps,
  'registry' | 'platform' | 'views' | 'isSyncOn' | 'notify' | 'focusApp' | 'log'
> &
  Pick<OwnComputer, 'changed'> & {
    api: TransferApi;
    journal: TransferJournal;
    tmp: TmpFolders;
    records: Pick<Records, 'save' | 'unmark'>;
    text: TransferText;
    nowIso: () => string;
  };
type Verdict = Pick<Transfer, 'status' | 'status_reason' | 'import_proof'>;

/**
 * Carries no proof, so it cannot by itself justify deleting the source of a move.
 */
export const verdictOf = (status: TransferState): Verdict => ({ status, status_reason: null, import_proof: null });

export function createClosing(deps: ClosingDeps) {
  const { api, journal, records, registry, platform, views, tmp, text, log } = deps;
  // Transfers whose source is being deleted right now. A second poll during that time is turned
  // away in finishRemote.
  const cleaning = new Set<string>();

  async function close(record: OutgoingRecord, status: TransferState, sourceKept = false) {
    const { id, localId, mode, to, services, totalBytes, createdAt, reason, error } = record;
    const isOpen = journal.getOutgoing(localId) !== undefined;
    const isImported = status === 'imported';
    // Runs even when the record is already gone, so that marks do not outlive it. The services are
    // woken only for an open transfer that is not an imported move.
    records.unmark(record, { wakes: isOpen && !(isImported && mode === 'move') });
    if (!isOpen) return;
    journal.addHistory({
      id: id ?? localId,
      direction: 'outgoing',
      mode,
      status,
      peerName: to.name,
      serviceNames: services.map(({ name }) => name),
      totalBytes,
      createdAt,
      finishedAt: deps.nowIso(),
      reason,
      error: isImported ? null : (error?.code ?? null),
      ...(sourceKept && { sourceKept }),
    });
    // The history entry is written first, so the transfer does not vanish from both places if that
    // step throws.
    journal.removeOutgoing(localId);
    deps.changed();
    log.info('transfer keluar selesai', { localId, status, sourceKept });
    await tmp.remove(localId);
  }

  async function cleanupMoved({ services }: OutgoingRecord) {
    // Removing a synced service would remove it from all computers.
    const staysListed = attempt(deps.isSyncOn, () => false);
    // Services already removed are skipped, which lets an interrupted cleanup be run again.
    for (const { sourceId } of services.filter((service) => registry.get(service.sourceId))) {
      // The browser has opened this partition for the package, even if no page ever did.
      await platform.clearSession(sourceId);
      // With sync on, the service stays in the list and only its data goes; otherwise the service
      // goes with its data.
      await (staysListed ? views.clearData(sourceId) : registry.remove(sourceId, { clearData: true }));
    }
    registry.flush();
    // A removal that is not on the disk could be undone by a restart. Throwing keeps the record
    // open with its cleanup pending.
    if (!staysListed && !registry.isSaved()) throw new Error('sumber transfer move gagal dibersihkan');
  }

  /** The services stay here, against what the person expects. */
  function noticeStaying({ services, to }: OutgoingRecord, why: 'kept' | 'unsent') {
    const bodyWith = (names: string) => text(`notify.${why}Body`, { services: names, peer: to.name });
    deps.notify({
      title: text(`notify.${why}Title`),
      body: bodyWith(namesForNotice(text, services)),
      privateBody: bodyWith(text('notify.servicesCount', { count: services.length })),
      onClick: deps.focusApp,
    });
  }

  /** Fails, and leaves the transfer open for the next poll, when the source cannot be deleted. */
  async function finishMove(record: OutgoingRecord, proof: string | null) {
    const { localId, cleanup, importProofSha256 } = record;
    // A pending cleanup means that the proof matched before, so a repeat does not need it again.
    // In any other case a missing or wrong proof closes the transfer with its source kept.
    if (cleanup !== 'pending' && !importProofMatches(importProofSha256, proof)) {
      const facts = {
        localId,
        proof: proof ? 'mismatch' : 'none',
        commitment: importProofSha256 ? 'present' : 'missing',
      };
      log.warn('transfer move dilaporkan imported tanpa bukti impor yang sah; sumber TIDAK dihapus', facts);
      await close(record, 'imported', true);
      return noticeStaying(record, 'kept');
    }
    // Saved before anything is deleted, so that a later call knows the deletion was already
    // justified.
    records.save(localId, { status: 'imported', phase: 'cleaning_up', cleanup: 'pending', error: null });
    cleaning.add(localId);
    try {
      await cleanupMoved(record);
      await close(record, 'imported');
    } finally {
      // Also released on failure, or the next poll could not try again.
      cleaning.delete(localId);
    }
  }

  /** For a final status. */
  async function finishRemote(localId: string, { status, status_reason: reason, import_proof: proof }: Verdict) {
    const record = journal.getOutgoing(localId);
    if (!record || cleaning.has(localId)) return;
    if (status === 'imported' && record.mode === 'move') return finishMove(record, proof);
    // Only an expiry brings its own error; other endings keep the one the record already had.
    const error = status === 'expired' ? errorFor(text, 'transfer_expired') : record.error;
    return close({ ...record, reason, error }, status);
  }

  /** Answers the final record: cancelled, or whatever had become of it before. */
  async function cancelAtServer(id: string): Promise<Verdict> {
    try {
      return await api.cancel(id);
    } catch (error) {
      // The server no longer knows the transfer, which is treated as expired.
      if (hasStatus(error, 404)) return verdictOf('expired');
      // A refused cancel may mean that the transfer ended first, so its real end is looked up. If
      // it is not final, the original error goes to the caller.
      const current = hasStatus(error, 409, 410) ? await api.get(id) : null;
      if (current && isFinalState(current.status)) return current;
      throw error;
    }
  }

  async function failLocal(localId: string, failure: unknown) {
    log.warn('transfer keluar gagal', { localId, ...apiErrorMeta(failure) });
    // Without an id the server was never told of this transfer as far as the record shows, so
    // there is nothing to cancel.
    const id = journal.getOutgoing(localId)?.id;
    const verdict =
      id &&
      (await cancelAtServer(id).catch((error) =>
        log.warn('transfer gagal tidak bisa dibatalkan di server', apiErrorMeta(error)),
      ));
    // An end that the server reached first outweighs the local failure: a transfer that turns out
    // to be imported is finished as such. After a plain cancel, or when the cancel itself failed,
    // it is closed below as failed.
    if (verdict && verdict.status !== 'canceled' && isFinalState(verdict.status)) return finishRemote(localId, verdict);
    // Read again because the record may have been closed during the request.
    const record = journal.getOutgoing(localId);
    if (record) await close({ ...record, error: errorOf(text, failure) }, 'failed');
  }

  return Object.freeze({ close, noticeStaying, finishRemote, cancelAtServer, failLocal });
}
