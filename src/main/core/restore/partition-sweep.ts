// Deletes what removed services have left on the disk. Each folder holds a sign-in, so one that merely seems to belong
// to nobody goes only while the list of services can be trusted.
import { readdirSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { attempt } from '../../../shared/base/attempt';
import { INSTANCE_ID_PATTERN } from '../../../shared/base/identifiers';
import type { Logger } from '../../base/logging/log';
import type { ServiceRegistry } from '../../services/registry/registry';
import type { LostLists } from './lost-lists';

const PREFIX = 'svc-';

export const partitionsFolder = (userData: string) => join(userData, 'Partitions');

/** The ids of the services that have storage on the disk. */
export const listPartitions = (userData: string): string[] =>
  attempt(
    () => readdirSync(partitionsFolder(userData)),
    (): string[] => [],
  )
    .flatMap((name) => (name.startsWith(PREFIX) ? name.slice(PREFIX.length) : []))
    .filter((id) => INSTANCE_ID_PATTERN.test(id));

/** Deletes the storage of a service that no page uses. */
export async function purgePartitionDir(userData: string, serviceId: string): Promise<void> {
  if (!INSTANCE_ID_PATTERN.test(serviceId)) return; // it becomes part of a path
  await rm(join(partitionsFolder(userData), `${PREFIX}${serviceId}`), { recursive: true, force: true });
}

export type PartitionSweepDeps = {
  userData: string;
  registry: Pick<ServiceRegistry, 'get' | 'pendingPurge' | 'markPurged' | 'loadProblem'>;
  lostLists: Pick<LostLists, 'isTrusted'>;
  log: Logger;
};

export function createPartitionSweep({ userData, registry, lostLists, log }: PartitionSweepDeps) {
  /** Answers the ids whose folders are gone. */
  async function deleteAll(ids: readonly string[]): Promise<string[]> {
    const deleted: string[] = [];
    for (const id of ids) {
      if (registry.get(id)) continue; // it has come back meanwhile
      try {
        await purgePartitionDir(userData, id);
        deleted.push(id);
      } catch (err) {
        log.warn('partisi layanan gagal dihapus', { id, err });
      }
    }
    return deleted;
  }

  async function purgePartitions() {
    const deleted = await deleteAll(registry.pendingPurge());
    if (deleted.length === 0) return;
    registry.markPurged(deleted);
    log.info('partisi layanan yang dihapus dibersihkan', { count: deleted.length });
  }

  async function sweepOrphanPartitions() {
    const orphans = listPartitions(userData).filter((id) => !registry.get(id));
    if (orphans.length === 0) return;
    if (!(await lostLists.isTrusted('services.json', registry.loadProblem()))) return;
    const { length: count } = await deleteAll(orphans);
    if (count > 0) log.info('partisi layanan yatim dibersihkan', { count });
  }

  return async (): Promise<void> => {
    try {
      await purgePartitions();
      await sweepOrphanPartitions();
    } catch (err) {
      log.warn('pembersihan partisi gagal', { err });
    }
  };
}
