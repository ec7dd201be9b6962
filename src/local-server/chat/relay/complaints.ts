// What people have against each other: whom they block, and what they report.
import type { RelayParams } from '../../../shared/chat/relay-protocol';
import { createAttemptLimit } from '../../frame/attempt-limit';
import { HOUR_MS } from '../../frame/clock';
import type { Frame } from '../../frame/frame';

/**
 * Stores blocks as pairs of chat ids and reports as JSON, each stamped with its reporter and time.
 * A block works in one direction: that A has blocked B says nothing of B blocking A.
 */
export type Report = RelayParams<'report'> & { reporterId: string; atMs: number };

export function createComplaints({ database, clock }: Frame) {
  database.migrate('chat_complaints', [
    `CREATE TABLE chat_blocks (chatId TEXT, blockedId TEXT, PRIMARY KEY (chatId, blockedId)) WITHOUT ROWID;
    CREATE TABLE chat_reports (id INTEGER PRIMARY KEY, json TEXT NOT NULL)`,
  ]);
  // Counted for each reporter on their own, and in memory of this limit rather than by the stored
  // reports.
  const reportings = createAttemptLimit(clock, { max: 20, spanMs: HOUR_MS });

  return Object.freeze({
    hasBlocked: (chatId: string, otherId: string) =>
      database.get('SELECT 1 FROM chat_blocks WHERE chatId = ? AND blockedId = ?', chatId, otherId) !== null,
    block(chatId: string, { accountId, isBlocked }: RelayParams<'block'>) {
      // Blocking twice or unblocking somebody who was not blocked changes nothing, thanks to the
      // primary key over both ids.
      if (isBlocked) database.run('REPLACE INTO chat_blocks VALUES (?, ?)', chatId, accountId);
      else database.run('DELETE FROM chat_blocks WHERE chatId = ? AND blockedId = ?', chatId, accountId);
    },
    report(reporterId: string, report: RelayParams<'report'>) {
      reportings.count(reporterId);
      // The reporter and the time come after the spread, so fields of the same name in `report`
      // cannot replace them.
      database.insert('chat_reports', { json: JSON.stringify({ ...report, reporterId, atMs: clock.now() }) });
    },
    listReports: (): Report[] =>
      database.all<{ json: string }>('SELECT json FROM chat_reports ORDER BY id').map(({ json }) => JSON.parse(json)),
    // Clears both directions, the blocks by this account and those against it. Reports stay.
    forget: (chatId: string) => void database.run('DELETE FROM chat_blocks WHERE ? IN (chatId, blockedId)', chatId),
  });
}
