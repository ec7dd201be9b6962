// One pass: writes all that the group has won in a merge. A write that fails never stops the others.
import { hashOf } from '../document/canonical-json';
import { DEFAULT_PROFILE_PATH } from '../document/settings-leaves';
import { ENTITY_KINDS, isLive, liveRecords, ORDER_KINDS } from '../document/sync-doc';
import type { Detection } from '../engine/detect-changes';
import type { EngineContext } from '../engine/engine-context';
import type { EntityRef, MergeResult } from '../merge/merge-docs';
import { applyDead, applyLive, removeCopy } from './apply-entities';
import { applyOrder, completeOrder } from './apply-order';
import { applySettings } from './apply-settings';
import { createExpectation } from './expectation';
import { defaultProfileKey, type Pass, type RoundCounts } from './pass';

/** Answers whether the round must merge once more. `detection` is the one that the merge was made from. */
export async function applyAll(context: EngineContext, detection: Detection, merge: MergeResult, counts: RoundCounts) {
  const { doc, entityOps, settingOps, orderOps } = merge;
  const { adapter, state } = context;
  const expected = createExpectation(adapter, detection.snapshot);
  const pass: Pass = { ...context, doc, expected, counts, remerge: false };
  const opsOf = (kind: string) => entityOps.filter((op) => op.kind === kind);

  for (const { kind, localId } of detection.zombies) {
    await removeCopy(pass, kind, localId, 'entitas yang sudah dihapus gagal dihapus ulang');
  }

  for (const kind of ENTITY_KINDS) {
    // The default profile must stand before a service arrives that follows it.
    if (kind === 'services') applySettings(pass, settingOps);
    for (const op of opsOf(kind)) {
      if (isLive(op.record) && (await applyLive(pass, op, op.record))) askAgainForUsers(pass, op);
    }
  }

  const justRemoved = new Set<string>();
  for (const kind of ENTITY_KINDS.toReversed()) {
    for (const op of opsOf(kind)) {
      if (!isLive(op.record) && (await applyDead(pass, op))) justRemoved.add(`${kind}:${op.key}`);
    }
  }

  for (const op of orderOps) applyOrder(pass, op);

  // The tombstone of what was removed just now stays for one more pass: the store may not be saved yet.
  const forgotten = [...merge.pruned, ...merge.dropped].filter(({ kind, key }) => !justRemoved.has(`${kind}:${key}`));
  for (const { kind, key } of forgotten) state.entities[kind].delete(key);

  const changes = [detection.zombies, entityOps, settingOps, orderOps, forgotten];
  if (changes.some(({ length }) => length > 0)) rebase(pass);
  for (const kind of ORDER_KINDS) completeOrder(pass, kind);
  return pass.remerge;
}

/** An entity that arrives late, or comes back, was missing when what names it was applied. That is applied again. */
function askAgainForUsers(pass: Pass, { kind, key }: EntityRef) {
  const { state, doc } = pass;
  const field = kind === 'workspaces' ? 'workspaceId' : 'networkProfileId';
  const services =
    kind === 'services' ? [] : liveRecords(doc, 'services').filter(([, { data }]) => data[field] === key);
  const isDefault = kind === 'networkProfiles' && defaultProfileKey(pass) === key;
  const users = [
    ...services.map(([serviceKey]) => state.entities.services.get(serviceKey)),
    isDefault ? state.settings.get(DEFAULT_PROFILE_PATH) : null,
    kind === 'networkProfiles' ? null : state.order[kind],
  ];
  for (const entry of users) {
    if (!entry || entry.isPending || entry.groupHash === null) continue;
    entry.groupHash = null;
    pass.remerge = true;
  }
}

/** What the pass did on the side, such as leaving services without their workspace, must not look like an edit. */
function rebase({ state, translator, expected }: Pass) {
  const snapshot = expected.snapshot();
  const refs = translator.refMaps();
  for (const kind of ENTITY_KINDS) {
    const keys = translator.localToKey(kind);
    for (const entity of snapshot[kind]) {
      const entry = state.entities[kind].get(keys.get(entity.localId) ?? '');
      if (entry && !entry.isPending) entry.localHash = translator.fingerprint(kind, entity, refs);
    }
  }
  for (const [path, value] of translator.settingsToSync(snapshot.settings)) {
    const entry = state.settings.get(path);
    if (entry && !entry.isPending) entry.localHash = hashOf(value);
  }
  for (const kind of ORDER_KINDS) {
    const entry = state.order[kind];
    if (entry && !entry.isPending) entry.localHash = hashOf(translator.orderToSync(kind, snapshot[kind]));
  }
}
