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
import { defaultProfileKey, type Outcome, type Pass } from './pass';

export type PassResult = {
  applied: number;
  failed: number;
  routingKept: number;
  /** The pass has left something that one more merge will settle. */
  needsRemerge: boolean;
};

/** `detection` is the one that the merge was made from. */
export async function applyAll(context: EngineContext, detection: Detection, merge: MergeResult): Promise<PassResult> {
  const { doc, entityOps, settingOps, orderOps } = merge;
  const { adapter, state } = context;
  const pass: Pass = { ...context, doc, expected: createExpectation(adapter, detection.snapshot) };
  const outcomes: Outcome[] = [];
  const opsOf = (kind: string) => entityOps.filter((op) => op.kind === kind);
  let needsRemerge = false;

  for (const { kind, localId } of detection.zombies) {
    await removeCopy(pass, kind, localId, 'entitas yang sudah dihapus gagal dihapus ulang');
  }

  for (const kind of ENTITY_KINDS) {
    // The default profile must stand before a service arrives that follows it.
    if (kind === 'services') outcomes.push(...applySettings(pass, settingOps));
    for (const op of opsOf(kind)) {
      if (!isLive(op.record)) continue;
      const outcome = await applyLive(pass, op, op.record);
      outcomes.push(outcome);
      if (outcome === 'updated_keeping_route') needsRemerge = true;
      if (outcome === 'created' && askAgainForUsers(pass, op)) needsRemerge = true;
    }
  }

  const justRemoved = new Set<string>();
  for (const kind of ENTITY_KINDS.toReversed()) {
    for (const op of opsOf(kind)) {
      if (isLive(op.record)) continue;
      const outcome = await applyDead(pass, op);
      outcomes.push(outcome);
      if (outcome === 'removed' || outcome === 'failed') justRemoved.add(`${kind}:${op.key}`);
    }
  }

  for (const op of orderOps) outcomes.push(applyOrder(pass, op));

  // The tombstone of what was removed just now stays for one more pass: the store may not be saved yet.
  const forgotten = [...merge.pruned, ...merge.dropped].filter(({ kind, key }) => !justRemoved.has(`${kind}:${key}`));
  for (const { kind, key } of forgotten) state.entities[kind].delete(key);

  const changes = [detection.zombies, entityOps, settingOps, orderOps, forgotten];
  if (changes.some(({ length }) => length > 0)) rebase(pass);
  for (const kind of ORDER_KINDS) if (completeOrder(pass, kind)) needsRemerge = true;

  const count = (...counted: Outcome[]) => outcomes.filter((outcome) => counted.includes(outcome)).length;
  return {
    applied: count('created', 'updated', 'updated_keeping_route', 'removed'),
    failed: count('failed'),
    routingKept: count('updated_keeping_route'),
    needsRemerge,
  };
}

/**
 * An entity that arrives late, or comes back, was missing when what names it was applied. That is to be applied again.
 * Answers whether there is any.
 */
function askAgainForUsers(pass: Pass, { kind, key }: EntityRef): boolean {
  const { state, doc } = pass;
  const field = kind === 'workspaces' ? 'workspaceId' : 'networkProfileId';
  const services =
    kind === 'services' ? [] : liveRecords(doc, 'services').filter(([, { data }]) => data[field] === key);
  const isDefault = kind === 'networkProfiles' && defaultProfileKey(pass) === key;
  const users = [
    ...services.map(([serviceKey]) => state.entities.services.get(serviceKey)),
    isDefault ? state.settings.get(DEFAULT_PROFILE_PATH) : null,
    kind === 'networkProfiles' ? null : state.order[kind],
  ].filter((entry) => !!entry && !entry.isPending && entry.groupHash !== null);
  for (const entry of users) entry!.groupHash = null;
  return users.length > 0;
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
