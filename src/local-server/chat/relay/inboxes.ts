// What waits for each device. An entry is kept once, until the last of its devices has it.
import type { Entry } from '../../../shared/chat/relay-protocol';
import type { Frame } from '../../frame/frame';

export type NewEntry = Omit<Entry, 'id' | 'postId'> & { postId: string };
type Row = Omit<NewEntry, 'members'> & { id: number; members: string };
export type Inboxes = ReturnType<typeof createInboxes>;

// A page must arrive before its device gives the connection up, also over a poor network.
const PAGE_ENTRIES = 50;
const PAGE_BYTES = 50_000;

export function createInboxes({ database }: Frame, wake: (deviceIds: readonly string[]) => void) {
  database.migrate('chat_inboxes', [
    `CREATE TABLE chat_entries (
      id INTEGER PRIMARY KEY AUTOINCREMENT, conversationId TEXT NOT NULL, seq INTEGER NOT NULL, kind TEXT NOT NULL,
      timeMs INTEGER NOT NULL, accountId TEXT NOT NULL, deviceId TEXT NOT NULL, postId TEXT NOT NULL,
      members TEXT NOT NULL, data TEXT);
    CREATE INDEX chat_entries_posted ON chat_entries (deviceId, postId);
    CREATE TABLE chat_inboxes (deviceId TEXT, entryId INTEGER, PRIMARY KEY (deviceId, entryId)) WITHOUT ROWID;
    CREATE INDEX chat_inboxes_waiting ON chat_inboxes (entryId);
    CREATE TRIGGER chat_entry_delivered AFTER DELETE ON chat_inboxes
      WHEN NOT EXISTS (SELECT 1 FROM chat_inboxes WHERE entryId = old.entryId)
      BEGIN DELETE FROM chat_entries WHERE id = old.entryId; END`,
  ]);

  const drop = (deviceId: string, upToId = Number.MAX_SAFE_INTEGER) =>
    void database.run('DELETE FROM chat_inboxes WHERE deviceId = ? AND entryId <= ?', deviceId, upToId);

  return Object.freeze({
    put(entry: NewEntry, deviceIds: readonly string[]) {
      if (deviceIds.length === 0) return;
      database.insert('chat_entries', { ...entry, members: JSON.stringify(entry.members) });
      const { id } = database.get<{ id: number }>('SELECT last_insert_rowid() AS id')!;
      for (const deviceId of deviceIds) database.insert('chat_inboxes', { deviceId, entryId: id });
      wake(deviceIds);
    },
    /** It is there at least until its sender has read the echo, and after that the sender does not repeat it. */
    findPosted: (deviceId: string, postId: string) =>
      database.get<{ seq: number; timeMs: number }>(
        'SELECT seq, timeMs FROM chat_entries WHERE deviceId = ? AND postId = ?',
        deviceId,
        postId,
      ),
    read(deviceId: string) {
      const sql = 'SELECT entryId FROM chat_inboxes WHERE deviceId = ? ORDER BY entryId LIMIT ?';
      const waiting = database.all<{ entryId: number }>(sql, deviceId, PAGE_ENTRIES + 1);
      const entries: Entry[] = [];
      let bytes = 0;
      for (const { entryId } of waiting.slice(0, PAGE_ENTRIES)) {
        if (bytes > PAGE_BYTES) break;
        const row = database.get<Row>('SELECT * FROM chat_entries WHERE id = ?', entryId)!;
        const entry = {
          ...row,
          members: JSON.parse(row.members),
          ...(row.deviceId === deviceId ? { data: null } : { postId: null }),
        };
        entries.push(entry);
        bytes += (entry.data?.length ?? 0) + row.members.length;
      }
      return { entries, hasMore: entries.length < waiting.length };
    },
    drop,
  });
}
