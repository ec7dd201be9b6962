// What the user gets to know about a backup before restoring it.
import { isRecord } from '../../../../shared/base/identifiers';
import type { BackupSummary } from '../../../../shared/online/backup';
import type { EntityKind } from '../../../../shared/online/sync-status';
import { DEFAULT_PROFILE_PATH, flattenSettingsData } from '../document/settings-leaves';
import { type EntityData, isLive, liveRecords, perKind, recordOf, type SyncDoc } from '../document/sync-doc';
import type { LocalSnapshot } from '../local/local-adapter';
import type { BackupFile } from './file/read-backup';

/**
 * Compares a backup document with a snapshot of this computer and condenses the result into what
 * is shown before a restore. summaryOf leads: for a locked file it falls back on the header,
 * otherwise it counts live records, lists what exists only here and adds hints about scripts and
 * the default profile. The export reuses countsOf for the header it writes.
 */
const UNKNOWN_COUNTS = { ...perKind(() => 0), includesNetworkSecrets: false };

const nameOf = ({ name }: EntityData, id: string) => (typeof name === 'string' ? name : id);
const hasScript = ({ appearance }: EntityData) =>
  isRecord(appearance) && typeof appearance.customJs === 'string' && appearance.customJs.trim() !== '';

export function countsOf(doc: SyncDoc) {
  const count = (kind: EntityKind) => liveRecords(doc, kind).length;
  return { services: count('services'), workspaces: count('workspaces'), networkProfiles: count('networkProfiles') };
}

export const customJsServices = (doc: SyncDoc) =>
  liveRecords(doc, 'services').flatMap(([key, { data }]) => (hasScript(data) ? nameOf(data, key) : []));

/** What this computer has and the backup has not. */
export const localOnly = (doc: SyncDoc, local: LocalSnapshot, kind: EntityKind) =>
  local[kind].filter(({ localId }) => !isLive(recordOf(doc, kind, localId)));

/**
 * Names the default profile of the backup if it matters here: it must differ from the local
 * default, and some local service must have no networkProfileId of its own. With p1 as default
 * here, p2 in the backup and one such service, the name of p2 is returned.
 */
function newDefaultProfile(doc: SyncDoc, local: LocalSnapshot): string | undefined {
  const key = flattenSettingsData(doc.settings?.data ?? {}).get(DEFAULT_PROFILE_PATH);
  if (typeof key !== 'string' || local.settings.get(DEFAULT_PROFILE_PATH) === key) return undefined;
  if (!local.services.some(({ data }) => typeof data.networkProfileId !== 'string')) return undefined;
  const theirs = recordOf(doc, 'networkProfiles', key);
  // The backup's own record goes first, then a local one with the same id; if neither exists,
  // there is no hint.
  const profile = isLive(theirs) ? theirs : local.networkProfiles.find(({ localId }) => localId === key);
  return profile && nameOf(profile.data, key);
}

export function summaryOf({ header, data }: BackupFile, local: LocalSnapshot, syncActive: boolean): BackupSummary {
  const { createdAt, appVersion, encrypted, summary = UNKNOWN_COUNTS } = header;
  // Locked data cannot be compared, so there is no replacePreview and no list of scripts yet.
  if (!data) return { createdAt, appVersion, encrypted, ...summary };
  const profile = newDefaultProfile(data, local);
  return {
    createdAt,
    appVersion,
    encrypted,
    ...countsOf(data),
    includesNetworkSecrets: liveRecords(data, 'networkProfiles').some(([, profile]) => 'secrets' in profile.data),
    replacePreview: {
      removeServices: localOnly(data, local, 'services').map(({ localId: id, data }) => ({
        id,
        name: nameOf(data, id),
      })),
      removeWorkspaces: localOnly(data, local, 'workspaces').length,
      removeProfiles: localOnly(data, local, 'networkProfiles').length,
      syncActive,
    },
    customJsServices: customJsServices(data),
    ...(profile !== undefined && { newDefaultProfile: profile }),
  };
}
