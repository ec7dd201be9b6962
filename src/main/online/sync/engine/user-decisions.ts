// Records in the shadow what the user has decided about deletions: on a hold, and by restoring a backup.
import type { EntityKind, HoldChoice } from '../../../../shared/online/sync-status';
import type { ShadowState } from '../merge/shadow';
import type { EngineContext } from './engine-context';
import { markRecreate, yieldToGroup } from './entry-changes';
import { after } from './group-clock';

function allowDeletion({ allowedDeletions }: ShadowState, kind: EntityKind, localIds: readonly string[]) {
  if (localIds.length > 0) allowedDeletions[kind] = [...new Set([...(allowedDeletions[kind] ?? []), ...localIds])];
}

export function applyHoldChoice({ adapter, state }: EngineContext, choice: HoldChoice): void {
  for (const { kind } of state.hold?.items ?? []) {
    const missing = [...state.entities[kind].values()].filter(
      ({ localId }) => localId !== null && !adapter.entity(kind, localId),
    );
    if (choice === 'delete') {
      allowDeletion(
        state,
        kind,
        missing.map(({ localId }) => localId!),
      );
      continue;
    }
    for (const entry of missing) markRecreate(entry);
    const order = kind === 'networkProfiles' ? null : state.order[kind];
    if (order) yieldToGroup(order); // they come back to their places
  }
  state.hold = null;
}

/** What a backup brings back beats the group's deletion of it, and what it takes away is not held. */
export function applyLocalRestore(
  state: ShadowState,
  kind: EntityKind,
  restoredIds: readonly string[],
  removedIds: readonly string[],
  time: number,
): void {
  const entries = state.entities[kind];
  for (const id of restoredIds) {
    // One that is missing and still mapped, as during a hold, is simply found again.
    if ([...entries.values()].some(({ localId }) => localId === id)) continue;
    const key = [...entries].find(([, { localId, formerId }]) => localId === null && formerId === id)?.[0] ?? id;
    const entry = entries.get(key);
    if (!entry || entry.localId !== null) continue;
    entries.set(key, {
      localId: id,
      localHash: null,
      time: after(Math.max(entry.time, entry.deletedAt ?? 0), time),
      deletedAt: null,
      isPending: true,
      groupHash: entry.groupHash,
    });
  }
  allowDeletion(state, kind, removedIds);
}
