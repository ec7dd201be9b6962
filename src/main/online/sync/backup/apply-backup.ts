// Writes the document of a backup into the local stores. Its keys are the ids of the computer that wrote it.
import type { BackupImportOptions } from '../../../../shared/online/backup';
import type { EntityKind } from '../../../../shared/online/sync-status';
import type { Logger } from '../../../base/logging/log';
import { errorCode } from '../document/apply-error';
import { isRouteKept } from '../document/kept-route';
import { DEFAULT_PROFILE_PATH, flattenSettingsData, isSyncedSettingsPath } from '../document/settings-leaves';
import {
  ENTITY_KINDS,
  type EntityData,
  isLive,
  liveRecords,
  ORDER_KINDS,
  type OrderKind,
  perKind,
  recordOf,
  type SyncDoc,
} from '../document/sync-doc';
import type { LocalAdapter } from '../local/local-adapter';

/** Goes on after a failure, and answers how many items failed. */
export async function applyDoc(
  doc: SyncDoc,
  { mode, keepDefaultProfile }: Pick<BackupImportOptions, 'mode' | 'keepDefaultProfile'>,
  adapter: LocalAdapter,
  log: Logger,
): Promise<number> {
  const keepsDefault = mode === 'merge' && keepDefaultProfile === true;
  const localIds = perKind(() => new Map<string, string>());
  const leaves = new Map(
    [...flattenSettingsData(doc.settings?.data ?? {})].filter(([path]) => isSyncedSettingsPath(path)),
  );
  const idsOf = (kind: EntityKind) => adapter.snapshot()[kind].map(({ localId }) => localId);

  const keepsRoute = (own: unknown, theirs: unknown) => mode === 'merge' && isRouteKept(own, theirs);

  /** Undefined: it names something that is not there. */
  function resolve(kind: EntityKind, key: unknown): string | null | undefined {
    if (typeof key !== 'string') return null;
    return localIds[kind].get(key) ?? (mode === 'merge' ? adapter.entity(kind, key)?.localId : undefined);
  }

  const defaultProfile = () => resolve('networkProfiles', leaves.get(DEFAULT_PROFILE_PATH));

  /** A new service that followed the backup's default goes on that way, though the default here leads elsewhere. */
  const withRoute = (record: EntityData): EntityData =>
    keepsDefault && typeof record.networkProfileId !== 'string'
      ? { ...record, networkProfileId: leaves.get(DEFAULT_PROFILE_PATH) ?? null }
      : record;

  /** Null: its network profile is missing, and without it the service would connect directly. */
  function translateService(record: EntityData, current: EntityData | undefined): EntityData | null {
    const data = { ...record };
    if ('workspaceId' in record) data.workspaceId = resolve('workspaces', record.workspaceId) ?? null;
    if (!('networkProfileId' in record)) return data;
    data.networkProfileId = resolve('networkProfiles', record.networkProfileId);
    if (keepsRoute(current?.networkProfileId, data.networkProfileId)) delete data.networkProfileId;
    else if (data.networkProfileId === undefined) return null;
    return data;
  }

  /** A new service would follow the backup's default profile, and that could not be made. */
  function lacksDefault({ networkProfileId }: EntityData): boolean {
    const key = leaves.get(DEFAULT_PROFILE_PATH);
    if (typeof networkProfileId === 'string' || typeof key !== 'string') return false;
    return isLive(recordOf(doc, 'networkProfiles', key)) && !localIds.networkProfiles.has(key);
  }

  async function restore(kind: EntityKind, key: string, record: EntityData): Promise<boolean> {
    const id = localIds[kind].get(key) ?? adapter.entity(kind, key)?.localId;
    if (id !== undefined) localIds[kind].set(key, id); // it stays, even if it cannot be updated
    const current = id === undefined ? undefined : adapter.entity(kind, id)?.data;
    const data =
      kind === 'services' ? translateService(id === undefined ? withRoute(record) : record, current) : record;
    if (!data || (kind === 'services' && id === undefined && lacksDefault(data))) {
      log.warn('layanan cadangan dilewati: profil jaringannya tidak bisa dipulihkan');
      return false;
    }
    try {
      if (id === undefined) localIds[kind].set(key, await adapter.create(kind, data, key));
      else await adapter.update(kind, id, data);
      return true;
    } catch (error) {
      log.warn('entitas cadangan gagal dipulihkan', { kind, error: errorCode(error) });
      return false;
    }
  }

  async function restoreAll(): Promise<number> {
    let failed = 0;
    for (const kind of ENTITY_KINDS) {
      // Services that follow the default profile must find it from their first moment.
      const defaultProfileId = kind === 'services' && !keepsDefault && defaultProfile();
      if (defaultProfileId) adapter.applySettings(new Map([[DEFAULT_PROFILE_PATH, defaultProfileId]]));
      for (const [key, { data }] of liveRecords(doc, kind)) if (!(await restore(kind, key, data))) failed++;
    }
    return failed;
  }

  async function removeOthers(): Promise<number> {
    let failed = 0;
    for (const kind of ENTITY_KINDS.toReversed()) {
      const kept = new Set(localIds[kind].values());
      for (const id of idsOf(kind).filter((id) => !kept.has(id))) {
        await adapter.remove(kind, id).catch((error) => {
          log.warn('entitas lokal gagal dihapus saat pemulihan', { kind, error: errorCode(error) });
          failed++;
        });
      }
    }
    return failed;
  }

  function restoreSettings(): number {
    const wanted = new Map(leaves);
    if (!wanted.delete(DEFAULT_PROFILE_PATH) || keepsDefault) return adapter.applySettings(wanted).length;
    const defaultProfileId = defaultProfile();
    if (defaultProfileId === undefined) return adapter.applySettings(wanted).length + 1;
    const current = adapter.snapshot().settings.get(DEFAULT_PROFILE_PATH);
    if (!keepsRoute(current, defaultProfileId)) wanted.set(DEFAULT_PROFILE_PATH, defaultProfileId);
    return adapter.applySettings(wanted).length;
  }

  function restoreOrder(kind: OrderKind) {
    const current = idsOf(kind);
    const listed = (doc.order?.[kind]?.ids ?? []).flatMap((key) => localIds[kind].get(key) ?? []);
    const wanted = [...new Set([...listed.filter((id) => current.includes(id)), ...current])];
    try {
      if (wanted.some((id, index) => id !== current[index])) adapter.reorder(kind, wanted);
    } catch (error) {
      log.warn('urutan cadangan gagal diterapkan', { kind, error: errorCode(error) });
    }
  }

  let failed = await restoreAll();
  if (mode === 'replace') {
    const notRemoved = await removeOthers();
    // The removals have made room for what a limit refused, and for all that refers to it.
    failed = notRemoved + (failed > 0 ? await restoreAll() : 0);
  }
  failed += restoreSettings();
  ORDER_KINDS.forEach(restoreOrder);
  return failed;
}
