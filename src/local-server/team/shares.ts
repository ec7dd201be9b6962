// The channels that an owner shares: what each member may do with one service of one computer.
import { createEvent } from '../../shared/base/event';
import type { LiveViewMode } from '../../shared/sharing/live-view-vocabulary';
import type { Frame } from '../frame/frame';
import type { InventoryService } from '../hub/inventories';

export type Rights = { read: boolean; send: boolean; liveView: LiveViewMode | 'off' };
/** `service` and `name` as they were last known: a computer that is away does not tell. */
export type Share = Rights & { deviceId: string; account: string; service: string; name: string };
export type Shares = ReturnType<typeof createShares>;

/**
 * The table holds the two flags as 0 or 1; `list` and `set` translate them, so callers see
 * booleans.
 */
type Row = Omit<Share, 'read' | 'send'> & { mayRead: number; maySend: number };

export function createShares({ database, onError }: Frame) {
  // The key has no team in it: a member holds at most one share of an account on a computer.
  // Through the cascades a share goes with its membership or its device, so teams.ts deletes none
  // itself.
  database.migrate('team_shares', [
    `CREATE TABLE team_shares (
      teamId TEXT NOT NULL, memberId TEXT NOT NULL, deviceId TEXT NOT NULL REFERENCES devices ON DELETE CASCADE,
      account TEXT NOT NULL, service TEXT NOT NULL, name TEXT NOT NULL, mayRead INTEGER NOT NULL,
      maySend INTEGER NOT NULL, liveView TEXT NOT NULL, PRIMARY KEY (memberId, deviceId, account),
      FOREIGN KEY (teamId, memberId) REFERENCES team_members ON DELETE CASCADE)`,
  ]);
  const changed = createEvent<void>(onError);

  return Object.freeze({
    list: (teamId: string, memberId: string): Share[] =>
      database
        .all<Row>(
          `SELECT deviceId, account, service, name, mayRead, maySend, liveView FROM team_shares
            WHERE teamId = ? AND memberId = ? ORDER BY deviceId, account`,
          teamId,
          memberId,
        )
        .map(({ mayRead, maySend, ...share }) => ({ ...share, read: mayRead === 1, send: maySend === 1 })),
    /** Without any right the share ends. */
    set(teamId: string, memberId: string, { read, send, liveView, ...channel }: Share) {
      // Replaces the row in one transaction, so a failed insert does not lose the old share. The
      // new row may lie elsewhere in the table, which does not show because `list` sorts by device
      // and account.
      database.atomically(() => {
        const sql = 'DELETE FROM team_shares WHERE memberId = ? AND deviceId = ? AND account = ?';
        database.run(sql, memberId, channel.deviceId, channel.account);
        // The deletion above stands, and that is how a share ends.
        if (!read && !send && liveView === 'off') return;
        const rights = { mayRead: Number(read), maySend: Number(send), liveView };
        database.insert('team_shares', { teamId, memberId, ...channel, ...rights });
      });
      // After the transaction, so that listeners read the new rows.
      changed.emit();
    },
    // Keeps the last known names for when the computer is away. Rows that have the name already
    // are left alone. It emits nothing: live streams listen to the inventories themselves.
    noteNames(deviceId: string, services: readonly InventoryService[]) {
      for (const { account, name } of services) {
        const sql = 'UPDATE team_shares SET name = ? WHERE deviceId = ? AND account = ? AND name != ?';
        database.run(sql, name, deviceId, account, name);
      }
    },
    onChange: changed.on,
  });
}
