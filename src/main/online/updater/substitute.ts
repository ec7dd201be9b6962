// Without the updater there are no updates.
import type { UpdateStatus } from '../../../shared/online/update-status';
import { markSubstitute, neverCalls } from '../../base/substitutes/substitute';
import type { UpdateService } from './contract';

/**
 * Builds a new object for each call, so a caller that changes its copy does not affect the next
 * answer.
 */
const noUpdates = (): UpdateStatus => ({
  state: 'disabled',
  version: null,
  progress: null,
  error: null,
  disabledReason: 'unsupported',
});

/**
 * Requests that do something, such as check or install, just answer with the disabled status.
 */
export const createUpdatesSubstitute = (): UpdateService =>
  markSubstitute({
    status: noUpdates,
    check: noUpdates,
    install: noUpdates,
    markSeen: noUpdates,
    remoteRespond: noUpdates,
    requireVersion() {},
    noteLatestVersion() {},
    // Null asks for an ordinary start of the window.
    startState: () => null,
    onChange: neverCalls,
    onOpenWanted: neverCalls,
  });
