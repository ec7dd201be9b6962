// Without sync this computer keeps its services to itself.
import type { Lang } from '../../../shared/base/language';
import { SYNC_OFF } from '../../../shared/online/sync-status';
import { markSubstitute, neverCalls, refusalsOf } from '../../base/substitutes/substitute';
import { refuseWith } from '../../base/substitutes/unavailable';
import type { SyncService } from './contract';

/**
 * Stands in for sync with the same interface: it refuses the operations, reports a fixed "off"
 * status and lets local work through. The explicit members come after the spread, so they replace
 * a refusal of the same name.
 */
export const createSyncSubstitute = ({ lang }: { lang: () => Lang }): SyncService =>
  markSubstitute({
    ...refusalsOf('sync', refuseWith(lang)),
    syncNow: refuseWith(lang),
    status: () => SYNC_OFF,
    onStatus: neverCalls,
    // The work must still run, or callers that wrap their own changes in it would stop working
    // without sync. There is no engine to pause.
    exclusiveLocal: (work) => work(),
    noteLocalRestore() {},
  });
