// What a service's pages held in Session Storage, as it travels. The browser's own files of it would be of no use: it
// gives them to no new page.
import { attempt } from '../../../../shared/base/attempt';
import type { OriginCapture } from '../../../services/sessions/page-session';
import { snapshotOriginOk } from '../../../services/sessions/page-session-rules';
import { formatSnapshotsFile, parseSnapshotsFile } from '../../../services/sessions/snapshots-content';
import { refuseDamaged } from './package-errors';

/** Null when there is nothing to take along. */
export const buildPagesJson = (id: string, origins: readonly OriginCapture[]): Buffer | null =>
  origins.length > 0 ? Buffer.from(formatSnapshotsFile([{ id, url: null, origins }])) : null;

/** As of now: the other computer's clock may be wrong. */
export function parsePagesJson(bytes: Buffer, nowMs: number): OriginCapture[] {
  const sessions = attempt(
    () => parseSnapshotsFile(bytes.toString()),
    () => refuseDamaged('pages.json tidak sah'),
  );
  const origins = sessions.flatMap((session) => session.origins);
  return origins.filter(({ origin }) => snapshotOriginOk(origin)).map((capture) => ({ ...capture, at: nowMs }));
}
