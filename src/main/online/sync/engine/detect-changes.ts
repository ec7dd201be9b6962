// Compares the local state with the shadow, and marks as pending what was changed here.
import { isDeepStrictEqual } from 'node:util';
import type { EntityKind } from '../../../../shared/online/sync-status';
import { hashOf } from '../document/canonical-json';
import { ENTITY_KINDS, ORDER_KINDS, perKind } from '../document/sync-doc';
import type { LocalSnapshot } from '../local/local-adapter';
import { FINGERPRINT_VERSION, type RecoverKind, type ShadowLeaf } from '../merge/shadow';
import { detectEntities } from './detect-entities';
import type { EngineContext } from './engine-context';
import { noteHash } from './entry-changes';

export type Zombie = { kind: EntityKind; localId: string };
export type Detection = { hasNewChange: boolean; snapshot: LocalSnapshot; zombies: Zombie[] };

export function detectChanges(context: EngineContext): Detection {
  const { adapter, state, translator, session, log } = context;
  const snapshot = adapter.snapshot();
  const time = context.stamp();
  const findings = perKind((kind) => detectEntities(context, kind, snapshot[kind], time));
  let hasNewChange = ENTITY_KINDS.some((kind) => findings[kind].hasNewChange);

  function noteLeaf(kind: RecoverKind, entry: ShadowLeaf | null | undefined, value: unknown, isEmpty = false) {
    const localHash = hashOf(value);
    const isRecovering = state.recover[kind] === true;
    if (entry ? noteHash(entry, localHash, { session, time, isRecovering }) : !isEmpty) hasNewChange = true;
    return entry ?? { localHash, time: isEmpty ? 0 : time, isPending: !isEmpty, groupHash: null };
  }

  for (const [path, value] of translator.settingsToSync(snapshot.settings)) {
    state.settings.set(path, noteLeaf('settings', state.settings.get(path), value));
  }
  for (const kind of ORDER_KINDS) {
    const keys = translator.orderToSync(kind, snapshot[kind]);
    state.order[kind] = noteLeaf(kind, state.order[kind], keys, keys.length === 0);
  }

  const items = ENTITY_KINDS.map((kind) => ({ kind, count: findings[kind].heldCount })).filter(
    ({ count }) => count > 0,
  );
  if (items.length > 0 && !isDeepStrictEqual(items, state.hold?.items)) {
    log.warn('penghapusan massal ditahan; menunggu keputusan pengguna', {
      items: items.map(({ kind, count }) => `${kind}:${count}`),
    });
  }
  state.hold = items.length > 0 ? { items } : null;

  const zombies = ENTITY_KINDS.flatMap((kind) => findings[kind].zombies.map((localId) => ({ kind, localId })));
  return { hasNewChange, snapshot, zombies };
}

/** A new form of the synced data must not look like an edit, which would overwrite those of other computers. */
export function upgradeFingerprints({ adapter, state, translator }: EngineContext): void {
  for (const kind of ENTITY_KINDS) {
    if (state.adopt || state.recover[kind]) continue;
    for (const entry of state.entities[kind].values()) {
      const { localId, isPending, writtenInRun } = entry;
      const entity = localId !== null && !isPending && writtenInRun === undefined && adapter.entity(kind, localId);
      if (entity) entry.localHash = translator.fingerprint(kind, entity);
    }
  }
  state.fingerprintVersion = FINGERPRINT_VERSION;
}
