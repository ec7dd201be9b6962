// The journal decides whether an outgoing transfer is still open. Its services are marked for as long as they must sleep.
import { attempt } from '../../../../shared/base/attempt';
import type { OutgoingTransfer, TransferPhase } from '../../../../shared/online/transfer-status';
import { CanceledError } from '../cancellation';
import type { OutgoingRecord, TransferJournal } from '../stores/transfer-journal';
import type { OwnComputer, TransferDeps } from '../transfer-deps';

export function viewOf(record: OutgoingRecord): OutgoingTransfer {
  const { id, localId, to, mode, status, phase, totalBytes, createdAt, expiresAt, error } = record;
  const services = record.services.map(({ wasAwake: _, ...service }) => service);
  return { id, localId, to, mode, services, status, phase, totalBytes, createdAt, expiresAt, error };
}

export const isPackaging = ({ phase }: OutgoingRecord) => phase === 'preparing' || phase === 'encrypting';

export type RecordsDeps = Pick<TransferDeps, 'registry' | 'runtime' | 'views' | 'log'> &
  Pick<OwnComputer, 'changed' | 'progress'> & { journal: TransferJournal };
export type Records = ReturnType<typeof createRecords>;

export function createRecords({ registry, runtime, views, journal, changed, progress, log }: RecordsDeps) {
  return Object.freeze({
    /** Work on a record that was closed meanwhile ends here. */
    save(localId: string, changes: Partial<OutgoingRecord>): OutgoingRecord {
      const current = journal.getOutgoing(localId);
      if (!current) throw new CanceledError();
      const next = { ...current, ...changes };
      journal.putOutgoing(next);
      changed();
      return next;
    },
    mark({ localId, mode, services }: OutgoingRecord) {
      for (const { sourceId } of services)
        runtime.markTransfer(sourceId, { key: localId, direction: 'outgoing', mode });
    },
    unmark(record: OutgoingRecord, { wakes }: { wakes: boolean }) {
      for (const { sourceId, wasAwake } of record.services) {
        if (runtime.get(sourceId)?.transfer?.key !== record.localId) continue;
        runtime.markTransfer(sourceId, null);
        if (!wakes || !wasAwake || !registry.get(sourceId)?.enabled) continue;
        attempt(
          () => views.wake(sourceId),
          (err) => log.warn('layanan gagal dibangunkan setelah transfer', { id: sourceId, err }),
        );
      }
    },
    tellProgress(
      key: string,
      phase: TransferPhase,
      bytesDone: number,
      bytesTotal: number,
      serviceId: string | null = null,
    ) {
      progress({ key, direction: 'outgoing', phase, bytesDone, bytesTotal, serviceId });
    },
  });
}
