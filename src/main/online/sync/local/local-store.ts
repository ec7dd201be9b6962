// What the adapter needs for each kind of entity.
import type { EntityData } from '../document/sync-doc';

export type LocalEntity = {
  readonly localId: string;
  /** As a document carries it, but its references are local ids. */
  readonly data: EntityData;
  /** Network profiles only: shows a change of their secrets, which the data does not. */
  readonly marker?: { readonly updatedAt: string; readonly hasPassword: boolean; readonly hasWireguardConfig: boolean };
};

/** Every write goes through the owner's ordinary operations, and fails as they do. */
export type LocalStore = {
  list(): LocalEntity[];
  get(localId: string): LocalEntity | undefined;
  /** Answers the local id, which is the preferred one where that is valid and free. */
  create(data: EntityData, preferredId: string | undefined): string | Promise<string>;
  /** A store that waits answers the entity as it was written: the user may have edited it again by then. */
  update(localId: string, data: EntityData): undefined | Promise<LocalEntity>;
  remove(localId: string): void | Promise<void>;
};
