// The status as the page gets it.
import type { Lang } from '../../../../shared/base/language';
import { SYNC_OFF, type SyncStatus } from '../../../../shared/online/sync-status';
import type { SyncFailure } from '../group/sync-failure';
import { st } from '../sync-texts';
import { describeFailure } from './failure-rules';
import type { Membership } from './membership';
import { ROLLBACK_WARNING_MS } from './sync-timing';

export type StatusFacts = { isRunning: boolean; failure: SyncFailure | null; lang: Lang; now: number };

/**
 * `publish` in rounds compares the JSON of this result with the last one it sent, so a field that
 * changes on each call would reach the page each time.
 */
export function describeStatus(membership: Membership, { isRunning, failure, lang, now }: StatusFacts): SyncStatus {
  const [group, keyProblem] = [membership.active(), membership.keyProblem()];
  const { fingerprint, lastSyncedAt, remoteVersion, rollbackAt } = membership.remembered();
  // The remembered fingerprint stands in while the key cannot be read, as no group is active then.
  const member = { enabled: true, groupFingerprint: group?.fingerprint ?? fingerprint, lastSyncedAt, remoteVersion };
  if (!group) {
    if (!keyProblem) return SYNC_OFF;
    const message = st(lang, keyProblem === 'unavailable' ? 'sync.err.keyUnavailable' : 'sync.err.keyUnreadable');
    return { state: 'error', ...member, error: { code: 'decrypt', message }, keyUnreadable: true };
  }

  const { hold, unapplied, recovering } = group.engine.status();
  // Each item is copied, so that the status does not share these objects with the engine.
  const items = hold?.items.map((item) => ({ ...item })) ?? [];
  const recoveringEntities = recovering.filter((kind) => kind !== 'settings');
  // A running round hides a failure in `state`, while `error` still carries it. Spreading
  // undefined or false adds nothing, so a field whose condition fails is absent: with no held item
  // there is no `hold`, and with several the first one also fills its top level.
  return {
    state: isRunning ? 'syncing' : failure ? 'error' : 'idle',
    ...member,
    error: failure && describeFailure(lang, failure.code, 'status'),
    ...(items[0] && { hold: { ...items[0], items } }),
    ...(rollbackAt !== null && now - rollbackAt < ROLLBACK_WARNING_MS && { warning: 'rollback' }),
    ...(unapplied > 0 && !hold && { unapplied }), // nothing is written here before the user has decided
    ...(failure?.sizeReport && { sizeReport: failure.sizeReport }),
    ...(recoveringEntities.length > 0 && { recovering: recoveringEntities }),
  };
}
