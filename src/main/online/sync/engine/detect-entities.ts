// Finds the new, edited and deleted entities of one kind, and holds back a deletion of many at once.
import { randomBytes } from 'node:crypto';
import type { EntityKind } from '../../../../shared/online/sync-status';
import { newInstanceId } from '../../../services/registry/new-instance-id';
import type { LocalEntity } from '../local/local-store';
import type { EngineContext } from './engine-context';
import { isOfOtherRun, markDeleted, markRecreate, noteHash } from './entry-changes';

export const MASS_DELETE_MIN = 3;
export const MASS_DELETE_RATIO = 0.5;

export type EntityFindings = {
  hasNewChange: boolean;
  heldCount: number;
  /** Local ids that the shadow holds as deleted: a removal failed, or was not saved. */
  zombies: string[];
};

function newKey(kind: EntityKind, { localId, data }: LocalEntity, taken: Pick<Set<string>, 'has'>): string {
  let key = localId;
  while (taken.has(key)) {
    if (kind === 'services') key = newInstanceId(typeof data.type === 'string' ? data.type : 'layanan');
    else key = `${kind === 'workspaces' ? 'ws' : 'net'}-${randomBytes(3).toString('hex')}`;
  }
  return key;
}

export function detectEntities(
  { state, translator, session }: EngineContext,
  kind: EntityKind,
  list: readonly LocalEntity[],
  time: number,
): EntityFindings {
  const entries = state.entities[kind];
  const keys = translator.localToKey(kind, () => true);
  const refs = translator.refMaps();
  const isRecovering = state.recover[kind] === true;
  const zombies: string[] = [];
  let hasNewChange = false;

  for (const entity of list) {
    const { localId } = entity;
    const localHash = translator.fingerprint(kind, entity, refs);
    const key = keys.get(localId) ?? newKey(kind, entity, entries);
    const entry = entries.get(key);
    if (!entry) {
      entries.set(key, { localId, localHash, time, deletedAt: null, isPending: true, groupHash: null });
      hasNewChange = true;
    } else if (entry.localId !== null) {
      if (noteHash(entry, localHash, { session, time, isRecovering })) hasNewChange = true;
    } else if (entry.deletedAt !== null) {
      zombies.push(localId);
    } else {
      Object.assign(entry, { localId, formerId: undefined, localHash, isUnapplied: true, groupHash: null });
    }
  }

  const present = new Set(list.map(({ localId }) => localId));
  const mapped = () => [...entries.values()].filter(({ localId }) => localId !== null);
  const missing = () => mapped().filter(({ localId }) => !present.has(localId!));
  for (const entry of missing()) if (isRecovering || isOfOtherRun(entry, session)) markRecreate(entry);

  const allowed = new Set(state.allowedDeletions[kind]);
  delete state.allowedDeletions[kind]; // a confirmation serves one detection
  const unconfirmed = missing().filter(({ localId }) => !allowed.has(localId!)).length;
  const isHeld = unconfirmed >= MASS_DELETE_MIN && unconfirmed >= MASS_DELETE_RATIO * mapped().length;
  const deleted = missing().filter(({ localId }) => !isHeld || allowed.has(localId!));
  for (const entry of deleted) markDeleted(entry, time);

  return { hasNewChange: hasNewChange || deleted.length > 0, heldCount: isHeld ? unconfirmed : 0, zombies };
}
