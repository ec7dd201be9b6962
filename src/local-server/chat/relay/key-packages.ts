// What others need to add a device to a group. Each package is handed out once; only the last resort stays.
import { RELAY_LIMITS, type RelayParams } from '../../../shared/chat/relay-protocol';
import type { Frame } from '../../frame/frame';
import { refused } from './relay-refusal';

export function createKeyPackages({ database }: Frame) {
  database.migrate('chat_key_packages', [
    `CREATE TABLE chat_key_packages (
      id INTEGER PRIMARY KEY, deviceId TEXT NOT NULL, isLastResort INTEGER NOT NULL, data TEXT NOT NULL);
    CREATE INDEX chat_key_packages_of ON chat_key_packages (deviceId, isLastResort)`,
    'ALTER TABLE chat_key_packages ADD COLUMN batch INTEGER NOT NULL DEFAULT 0',
  ]);

  function stockOf(deviceId: string) {
    const { every, last, batch } = database.get<{ every: number; last: number; batch: number | null }>(
      'SELECT count(*) AS every, total(isLastResort) AS last, max(batch) AS batch FROM chat_key_packages WHERE deviceId = ?',
      deviceId,
    )!;
    return { count: every - last, hasLastResort: last > 0, batch: batch ?? 0 };
  }

  const forget = (deviceId: string) => void database.run('DELETE FROM chat_key_packages WHERE deviceId = ?', deviceId);

  return Object.freeze({
    stockOf,
    add(deviceId: string, { packages, lastResort, batch = 0, replacesAll }: RelayParams<'addKeyPackages'>) {
      if (replacesAll) forget(deviceId);
      if (stockOf(deviceId).count + packages.length > RELAY_LIMITS.keyPackages) throw refused('quota_exceeded');
      for (const data of packages) database.insert('chat_key_packages', { deviceId, isLastResort: 0, data, batch });
      if (!lastResort) return;
      database.run('DELETE FROM chat_key_packages WHERE deviceId = ? AND isLastResort', deviceId);
      database.insert('chat_key_packages', { deviceId, isLastResort: 1, data: lastResort, batch });
    },
    claim(deviceId: string) {
      const sql = 'SELECT id, data FROM chat_key_packages WHERE deviceId = ? ORDER BY isLastResort, id LIMIT 1';
      const found = database.get<{ id: number; data: string }>(sql, deviceId);
      if (found) database.run('DELETE FROM chat_key_packages WHERE id = ? AND NOT isLastResort', found.id);
      return found?.data ?? null;
    },
    forget,
  });
}
