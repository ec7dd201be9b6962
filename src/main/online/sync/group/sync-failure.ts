// Why a round did not succeed.
import type { SizeReport } from '../../../../shared/online/sync-status';

export type SyncApiCode =
  | 'network'
  | 'server'
  | 'auth'
  | 'too_large'
  | 'rate_limited'
  | 'account_required'
  | 'device_auth'
  | 'account_inactive'
  | 'group_other_account';
export type SyncFailureCode = SyncApiCode | 'held' | 'group_gone' | 'decrypt' | 'newer' | 'conflict';

export type SyncFailure = { code: SyncFailureCode; retryAfterMs?: number | null; sizeReport?: SizeReport };
export type Failed = { ok: false; failure: SyncFailure };

export const failed = (code: SyncFailureCode, details?: Omit<SyncFailure, 'code'>): Failed => ({
  ok: false,
  failure: { code, ...details },
});
