// The ends of an outgoing transfer. Only one of them deletes anything: a move whose receiver has proven its import.
import { attempt } from '../../../../shared/base/attempt';
import { isFinalState, type TransferState } from '../../../../shared/online/transfer-status';
import { apiErrorMeta, hasStatus } from '../api/api-error';
import type { Transfer } from '../api/wire-formats';
import { namesForNotice } from '../notice-names';
import { importProofMatches } from '../sealing/import-proof';
import type { OutgoingRecord } from '../stores/transfer-journal';
import type { TransferContext } from '../transfer-context';
import { errorFor, errorOf } from '../transfer-errors';
import { save, unmark } from './records';

type Verdict = Pick<Transfer, 'status' | 'status_reason' | 'import_proof'>;

export const verdictOf = (status: TransferState): Verdict => ({ status, status_reason: null, import_proof: null });

export function createClosing(context: TransferContext) {
  const { api, journal, registry, platform, views, tmp, text, log } = context;
  const cleaning = new Set<string>();

  async function close(record: OutgoingRecord, status: TransferState, sourceKept = false) {
    const { id, localId, mode, to, services, totalBytes, createdAt, reason, error } = record;
    const isOpen = journal.getOutgoing(localId) !== undefined;
    const isImported = status === 'imported';
    unmark(context, record, { wakes: isOpen && !(isImported && mode === 'move') });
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
      finishedAt: context.nowIso(),
      reason,
      error: isImported ? null : (error?.code ?? null),
      ...(sourceKept && { sourceKept }),
    });
    journal.removeOutgoing(localId);
    context.changed();
    log.info('transfer keluar selesai', { localId, status, sourceKept });
    await tmp.remove(localId);
  }

  async function cleanupMoved({ services }: OutgoingRecord) {
    // Removing a synced service would remove it from all computers.
    const staysListed = attempt(context.isSyncOn, () => false);
    for (const { sourceId } of services.filter((service) => registry.get(service.sourceId))) {
      // The browser has opened this partition for the package, even if no page ever did.
      await platform.clearSession(sourceId);
      await (staysListed ? views.clearData(sourceId) : registry.remove(sourceId, { clearData: true }));
    }
    registry.flush();
    if (!staysListed && !registry.isSaved()) throw new Error('sumber transfer move gagal dibersihkan');
  }

  function noticeKept({ services, to }: OutgoingRecord) {
    const bodyWith = (names: string) => text('notify.keptBody', { services: names, peer: to.name });
    context.notify({
      title: text('notify.keptTitle'),
      body: bodyWith(namesForNotice(context, services)),
      privateBody: bodyWith(text('notify.servicesCount', { count: services.length })),
      onClick: context.focusApp,
    });
  }

  /** Fails, and leaves the transfer open for the next poll, when the source cannot be deleted. */
  async function finishMove(record: OutgoingRecord, proof: string | null) {
    const { localId, cleanup, importProofSha256 } = record;
    if (cleanup !== 'pending' && !importProofMatches(importProofSha256, proof)) {
      const facts = {
        localId,
        proof: proof ? 'mismatch' : 'none',
        commitment: importProofSha256 ? 'present' : 'missing',
      };
      log.warn('transfer move dilaporkan imported tanpa bukti impor yang sah; sumber TIDAK dihapus', facts);
      await close(record, 'imported', true);
      return noticeKept(record);
    }
    save(context, localId, { status: 'imported', phase: 'cleaning_up', cleanup: 'pending', error: null });
    cleaning.add(localId);
    try {
      await cleanupMoved(record);
      await close(record, 'imported');
    } finally {
      cleaning.delete(localId);
    }
  }

  /** For a final status. */
  async function finishRemote(localId: string, { status, status_reason: reason, import_proof: proof }: Verdict) {
    const record = journal.getOutgoing(localId);
    if (!record || cleaning.has(localId)) return;
    if (status === 'imported' && record.mode === 'move') return finishMove(record, proof);
    const error = status === 'expired' ? errorFor(context, 'transfer_expired') : record.error;
    return close({ ...record, reason, error }, status);
  }

  /** Answers the final record: cancelled, or whatever had become of it before. */
  async function cancelAtServer(id: string): Promise<Verdict> {
    try {
      return await api.cancel(id);
    } catch (error) {
      if (hasStatus(error, 404)) return verdictOf('expired');
      const current = hasStatus(error, 409, 410) ? await api.get(id) : null;
      if (current && isFinalState(current.status)) return current;
      throw error;
    }
  }

  async function failLocal(localId: string, failure: unknown) {
    log.warn('transfer keluar gagal', { localId, ...apiErrorMeta(failure) });
    const id = journal.getOutgoing(localId)?.id;
    const verdict =
      id &&
      (await cancelAtServer(id).catch((error) =>
        log.warn('transfer gagal tidak bisa dibatalkan di server', apiErrorMeta(error)),
      ));
    if (verdict && verdict.status !== 'canceled' && isFinalState(verdict.status)) return finishRemote(localId, verdict);
    const record = journal.getOutgoing(localId);
    if (record) await close({ ...record, error: errorOf(context, failure) }, 'failed');
  }

  return Object.freeze({ close, finishRemote, cancelAtServer, failLocal });
}
