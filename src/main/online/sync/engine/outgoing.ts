// The document that leaves this computer, and what the shadow learns once the hub has it.
import { isRecord } from '../../../../shared/base/identifiers';
import { utf8Bytes } from '../../../../shared/base/utf8-length';
import type { SizeReport } from '../../../../shared/online/sync-status';
import { canonicalJson, hashOf } from '../document/canonical-json';
import { type EntityRecord, isLive, liveRecords, recordOf, type SyncDoc } from '../document/sync-doc';
import { MAX_SYNC_CIPHERTEXT, sealedSize } from '../group/sync-payload';
import { leafHash, orderHash, recordHash } from '../merge/last-writer';
import type { MergeResult } from '../merge/merge-docs';
import { leavesOfBlock } from '../merge/merge-settings';
import type { ShadowLeaf, ShadowState } from '../merge/shadow';
import type { EngineContext } from './engine-context';

const LARGEST_LISTED = 5;

/** Whether this computer has had the group's password, so that being without one now is the user's doing. */
function hasSeenPassword(entry: ShadowLeaf | undefined, theirs: EntityRecord | undefined): boolean {
  if (!isLive(theirs) || recordHash(theirs) !== entry?.groupHash) return false;
  return isRecord(theirs.data.secrets) && typeof theirs.data.secrets.password === 'string';
}

/** Only the profiles that this computer has won get its secrets; the others stay as the group stored them. */
export async function withSecrets(
  { adapter, state, translator }: EngineContext,
  { doc, pushed }: MergeResult,
  remote: SyncDoc | null,
): Promise<SyncDoc> {
  const networkProfiles = { ...doc.entities.networkProfiles };
  for (const { kind, key } of pushed.entities) {
    const [record, localId] = [recordOf(doc, kind, key), translator.keyToLocal(kind, key)];
    if (kind !== 'networkProfiles' || !isLive(record) || localId === null) continue;
    const own = await adapter.exportSecrets(localId);
    if (!own) continue;
    // Null erases the password on every computer, so one that has just never arrived here is left out.
    const theirs = remote ? recordOf(remote, kind, key) : undefined;
    const isUnknown = own.password === null && !hasSeenPassword(state.entities[kind].get(key), theirs);
    const secrets = isUnknown ? { wireguardConfig: own.wireguardConfig } : own;
    networkProfiles[key] = { ...record, data: { ...record.data, secrets } };
  }
  return { ...doc, entities: { ...doc.entities, networkProfiles } };
}

/** The hashes are those of the final document, secrets included, or the next round would take it for news. */
export function markPushed(state: ShadowState, { pushed }: MergeResult, final: SyncDoc, remote: SyncDoc | null): void {
  function settle<Stored>(
    entry: ShadowLeaf | null | undefined,
    stored: Stored | undefined,
    hash: (of: Stored) => string,
  ) {
    if (entry && stored) Object.assign(entry, { isPending: false, groupHash: hash(stored) });
  }
  const leaves = leavesOfBlock(final.settings);
  for (const { kind, key } of pushed.entities) {
    const entry = state.entities[kind].get(key);
    const [ours, theirs] = [recordOf(final, kind, key), remote ? recordOf(remote, kind, key) : undefined];
    settle(entry, ours, recordHash);
    const isIconReplaced = isLive(ours) && !ours.data.iconDataUrl && isLive(theirs) && theirs.data.iconDataUrl;
    if (entry && isIconReplaced) entry.replacedIcon = hashOf(theirs.data.iconDataUrl);
  }
  for (const path of pushed.settings) settle(state.settings.get(path), leaves.get(path), leafHash);
  for (const kind of pushed.order) settle(state.order[kind], final.order?.[kind], orderHash);
}

export function sizeReport({ translator }: EngineContext, final: SyncDoc, json: string): SizeReport {
  const services = liveRecords(final, 'services').map(([key, record]) => ({
    serviceId: translator.keyToLocal('services', key) ?? key,
    name: typeof record.data.name === 'string' ? record.data.name : key,
    bytes: utf8Bytes(canonicalJson(record)),
  }));
  const top = services.sort((a, b) => b.bytes - a.bytes).slice(0, LARGEST_LISTED);
  return { bytes: sealedSize(json), limit: MAX_SYNC_CIPHERTEXT, top };
}
