// The setup of this computer as a document. Its keys are the local ids.
import { unflattenLeaves } from '../document/settings-leaves';
import { DOC_SCHEMA, type OrderKind, perKind, type SyncDoc } from '../document/sync-doc';
import type { LocalAdapter } from '../local/local-adapter';

/** Null: secrets were asked for, and not all of them can be read. */
export async function buildData(adapter: LocalAdapter, withSecrets: boolean, updatedAt: number) {
  const snapshot = adapter.snapshot();
  const entities = perKind((kind) =>
    Object.fromEntries(snapshot[kind].map(({ localId, data }) => [localId, { data: { ...data }, updatedAt }])),
  );
  for (const [id, { data }] of withSecrets ? Object.entries(entities.networkProfiles) : []) {
    const secrets = await adapter.exportSecrets(id);
    if (!secrets) return null;
    data.secrets = { password: secrets.password, wireguardConfig: secrets.wireguardConfig };
  }

  const fields = Object.fromEntries([...snapshot.settings.keys()].map((path) => [path, updatedAt]));
  const orderOf = (kind: OrderKind) => ({ ids: snapshot[kind].map(({ localId }) => localId), updatedAt });
  return {
    schema: DOC_SCHEMA,
    entities,
    settings: { data: unflattenLeaves(snapshot.settings), updatedAt, fields },
    order: { services: orderOf('services'), workspaces: orderOf('workspaces') },
  } satisfies SyncDoc;
}
