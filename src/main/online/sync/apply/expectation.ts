// The local state as it would be if only this pass had changed it. A pass waits for the stores, and the user may edit
// meanwhile: whatever differs from the expectation is theirs, and is neither overwritten nor taken for agreed.
import { isDeepStrictEqual } from 'node:util';
import type { EntityKind } from '../../../../shared/online/sync-status';
import { type OrderKind, perKind } from '../document/sync-doc';
import type { LocalAdapter, LocalSnapshot } from '../local/local-adapter';
import type { LocalEntity } from '../local/local-store';

export type Expectation = ReturnType<typeof createExpectation>;

const byId = (list: readonly LocalEntity[]) => new Map(list.map((entity) => [entity.localId, entity]));

export function createExpectation(adapter: Pick<LocalAdapter, 'entity'>, start: LocalSnapshot) {
  const entities = perKind((kind) => byId(start[kind]));
  const settings = new Map(start.settings);

  return Object.freeze({
    snapshot: (): LocalSnapshot => ({ ...perKind((kind) => [...entities[kind].values()]), settings }),

    isEdited: (kind: EntityKind, localId: string) =>
      !isDeepStrictEqual(adapter.entity(kind, localId), entities[kind].get(localId)),
    isLeafEdited: (path: string, value: unknown) => !isDeepStrictEqual(value, settings.get(path)),
    isReordered(kind: OrderKind, currentIds: readonly string[]) {
      const expectedIds = [...entities[kind].keys()].filter((id) => currentIds.includes(id));
      return currentIds.filter((id) => entities[kind].has(id)).some((id, place) => id !== expectedIds[place]);
    },

    /** After a write to that entity, whatever came of it. */
    wrote(kind: EntityKind, localId: string, entity = adapter.entity(kind, localId)) {
      if (entity) return void entities[kind].set(localId, entity);
      entities[kind].delete(localId);
      if (kind !== 'workspaces') return;
      for (const [id, service] of entities.services) {
        if (service.data.workspaceId !== localId) continue;
        entities.services.set(id, { ...service, data: { ...service.data, workspaceId: null } });
      }
    },
    wroteLeaf: (path: string, value: unknown) => void settings.set(path, value),
    wroteOrder(kind: OrderKind, ids: readonly string[]) {
      const known = entities[kind];
      const goneMeanwhile = [...known.keys()].filter((id) => !ids.includes(id));
      entities[kind] = byId([...ids, ...goneMeanwhile].flatMap((id) => known.get(id) ?? []));
    },
  });
}
