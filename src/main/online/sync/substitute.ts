// Without sync this computer keeps its services to itself.
import type { Lang } from '../../../shared/base/language';
import type { SyncStatus } from '../../../shared/online/sync-status';
import { markSubstitute, neverCalls, refusalsOf } from '../../base/substitutes/substitute';
import { refuseWith } from '../../base/substitutes/unavailable';
import type { SyncService } from './contract';

const syncOff = (): SyncStatus => ({
  state: 'off',
  enabled: false,
  groupFingerprint: null,
  lastSyncedAt: null,
  remoteVersion: null,
  error: null,
});

export const createSyncSubstitute = ({ lang }: { lang: () => Lang }): SyncService =>
  markSubstitute({ ...refusalsOf('sync', refuseWith(lang)), status: syncOff, onChange: neverCalls });
