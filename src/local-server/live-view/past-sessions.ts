// The sessions that are over: who looked at what, when, and why it ended. Nothing of what was seen.
import { LIVE_VIEW_LIMITS } from '../../shared/sharing/live-view-limits';
import type { LiveViewEndReason, LiveViewMode } from '../../shared/sharing/live-view-vocabulary';
import type { Frame } from '../frame/frame';

export type PastSession = {
  sid: string;
  computer: string;
  service: string;
  mode: LiveViewMode;
  browser: string | null;
  os: string | null;
  startedAt: number;
  endedAt: number;
  reason: LiveViewEndReason;
};
/** `accountId` owns the computer; `viewerId` is the same, or a team member. */
type Parties = { accountId: string; viewerId: string; browserId: string };

export function createPastSessions({ database }: Frame) {
  database.migrate('live_view_sessions', [
    `CREATE TABLE live_view_sessions (
      sid TEXT PRIMARY KEY, accountId TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE, viewerId TEXT NOT NULL,
      browserId TEXT NOT NULL, computer TEXT NOT NULL, service TEXT NOT NULL, mode TEXT NOT NULL, browser TEXT, os TEXT,
      startedAt INTEGER NOT NULL, endedAt INTEGER NOT NULL, reason TEXT NOT NULL, wasAuthorized INTEGER NOT NULL)`,
  ]);

  return Object.freeze({
    add({ wasAuthorized, ...session }: PastSession & Parties & { wasAuthorized: boolean }) {
      database.insert('live_view_sessions', { ...session, wasAuthorized: Number(wasAuthorized) });
      database.run(
        `DELETE FROM live_view_sessions WHERE rowid IN
          (SELECT rowid FROM live_view_sessions WHERE accountId = ? ORDER BY rowid DESC LIMIT -1 OFFSET ?)`,
        session.accountId,
        LIVE_VIEW_LIMITS.historyMax,
      );
    },
    /** On one's own computers, and one's own on those of others. Newest first. */
    list: (accountId: string) =>
      database.all<PastSession>(
        `SELECT sid, computer, service, mode, browser, os, startedAt, endedAt, reason FROM live_view_sessions
          WHERE ? IN (accountId, viewerId) ORDER BY rowid DESC LIMIT ?`,
        accountId,
        LIVE_VIEW_LIMITS.historyMax,
      ),
    /** A browser is new until it has given a right PIN. */
    isNewBrowser: (browserId: string) =>
      !database.get('SELECT 1 FROM live_view_sessions WHERE browserId = ? AND wasAuthorized', browserId),
  });
}
