// A table of JSON records that is small enough to stay in memory.
import type { Store } from './store';

export function openRecords<T>(store: Store, table: 'contacts' | 'groups' | 'conversations') {
  const rows = store.all<{ id: string; json: string }>(`SELECT id, json FROM ${table}`);
  const records = new Map(rows.map(({ id, json }): [string, T] => [id, JSON.parse(json)]));

  return Object.freeze({
    get: (id: string) => records.get(id) ?? null,
    ids: () => [...records.keys()],
    all: () => [...records.values()],
    set(id: string, record: T) {
      store.run(`REPLACE INTO ${table} VALUES (?, ?)`, id, JSON.stringify(record));
      records.set(id, record);
    },
    remove(id: string) {
      store.run(`DELETE FROM ${table} WHERE id = ?`, id);
      records.delete(id);
    },
  });
}
