// The two ends of the import that the journal names. Each can be done again, after a crash in its middle.
import { rm } from 'node:fs/promises';
import { attemptAsync } from '../../../../shared/base/attempt';
import { isAwaitingImport } from '../../../../shared/online/transfer-status';
import { apiErrorMeta, hasStatus } from '../api/api-error';
import type { TransferApi } from '../api/transfer-api';
import type { Retry } from '../retry';
import type { ImportJournal, ImportRecord } from '../stores/import-journal';
import type { TransferDeps } from '../transfer-deps';
import type { Envelopes } from './envelope';

/** Until the sender has the proof, a moved service sleeps on both computers. */
const ACK_TRIES = 4;
const isRefusedForGood = (error: unknown) => hasStatus(error, 400, 404, 409, 410, 422);

export type ImportEndingsDeps = Pick<TransferDeps, 'registry' | 'network' | 'platform' | 'log'> & {
  api: Pick<TransferApi, 'get' | 'ack'>;
  importJournal: ImportJournal;
  envelopes: Pick<Envelopes, 'importProofOf'>;
  retry: Retry;
};
export type ImportEndings = ReturnType<typeof createImportEndings>;

export function createImportEndings(deps: ImportEndingsDeps) {
  const { registry, network, platform, api, importJournal, envelopes, retry, log } = deps;

  /** Answers whether the lists that an import has changed are on the disk. */
  function saveLists(profileIds: readonly string[]) {
    const lists = profileIds.length > 0 ? [network, registry] : [registry];
    for (const list of lists) list.flush();
    return lists.every((list) => list.isSaved());
  }

  async function workOutProof(transferId: string) {
    const transfer = await api.get(transferId);
    return transfer.envelope && isAwaitingImport(transfer.status) ? envelopes.importProofOf(transfer) : null;
  }

  return Object.freeze({
    saveLists,

    async rollBack({ instanceIds, profileIds }: ImportRecord) {
      const undo = (step: () => unknown) =>
        attemptAsync(step, (error) => log.warn('langkah rollback impor gagal', apiErrorMeta(error)));
      for (const id of instanceIds) await undo(() => registry.remove(id, { clearData: true }));
      await Promise.all(
        instanceIds.map(async (id) => {
          await undo(() => platform.clearSession(id));
          await undo(() => platform.flushStorage(id));
          await undo(() => rm(platform.partitionDir(id), { recursive: true, force: true }));
        }),
      );
      const isUsed = (id: string) => registry.list().some(({ networkProfileId }) => networkProfileId === id);
      for (const id of profileIds) if (!isUsed(id)) await undo(() => network.remove(id));
      // While a file may still name them, the journal must too: the next refresh or start undoes them again.
      if (saveLists(profileIds)) importJournal.clear();
    },

    /** Past the commit the replaced services go, and only once: the word to the sender may have to wait for days. */
    async removeReplaced(record: ImportRecord) {
      if (record.replaceIds.length === 0) return;
      for (const id of record.replaceIds) {
        await registry
          .remove(id, { clearData: true })
          .catch((error) => log.warn('layanan yang diganti gagal dihapus', { id, ...apiErrorMeta(error) }));
      }
      registry.flush();
      if (registry.isSaved()) importJournal.write({ ...record, replaceIds: [] });
    },

    /** Fails, and keeps the journal, while the server cannot be told. Answers its record where it has taken the word. */
    async acknowledge({ transferId, importProof }: ImportRecord, signal: AbortSignal) {
      try {
        const proof = importProof ?? (await workOutProof(transferId));
        if (!proof) log.warn('ack imported dilewati: bukti impor tidak bisa disusun lagi', { transferId });
        const tell = () => api.ack(transferId, { outcome: 'imported', import_proof: proof! });
        const answer = proof ? await retry({ tries: ACK_TRIES, signal }, tell) : null;
        importJournal.clear();
        return answer;
      } catch (error) {
        if (!isRefusedForGood(error)) {
          log.info('ack imported tertunda', { transferId, ...apiErrorMeta(error) });
          throw error;
        }
        log.warn('ack imported ditolak api; jurnal impor ditutup', { transferId, ...apiErrorMeta(error) });
        importJournal.clear();
        return null;
      }
    },
  });
}
