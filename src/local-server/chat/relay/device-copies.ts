// Notices when copies of one device's files take turns, as after somebody has copied them to a second computer. Each
// login names the one before it, as the files remember it.
import type { Frame } from '../../frame/frame';

export function createDeviceCopies({ database }: Frame) {
  // The latest login of each copy. That of files which are gone, as after a restored backup, is never named again.
  database.migrate('chat_device_copies', [
    `CREATE TABLE chat_logins (id INTEGER PRIMARY KEY AUTOINCREMENT, deviceId TEXT NOT NULL, name TEXT NOT NULL);
    CREATE INDEX chat_logins_of ON chat_logins (deviceId)`,
  ]);

  const forget = (deviceId: string, name: string) =>
    database.run('DELETE FROM chat_logins WHERE deviceId = ? AND name = ?', deviceId, name) > 0;

  return Object.freeze({
    /**
     * False when another copy has logged in since `previous`. The next login is let in: by then the person knows.
     * `isConnected`: some copy is, and hears of this login.
     */
    logIn(deviceId: string, { previous, name }: { previous: string | null; name: string }, isConnected: boolean) {
      const sql = 'SELECT name FROM chat_logins WHERE deviceId = ? ORDER BY id DESC LIMIT 1';
      const latest = database.get<{ name: string }>(sql, deviceId)?.name;
      const isKnown = previous !== null && forget(deviceId, previous);
      if (isKnown && previous !== latest) return false;
      if (!isKnown && latest && isConnected) forget(deviceId, latest);
      database.insert('chat_logins', { deviceId, name });
      return true;
    },
    forget: (deviceId: string) => void database.run('DELETE FROM chat_logins WHERE deviceId = ?', deviceId),
  });
}
