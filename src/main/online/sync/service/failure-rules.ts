// What follows from each failure: its words, and when sync tries again.
import type { Lang } from '../../../../shared/base/language';
import type { SyncErrorCode } from '../../../../shared/online/sync-status';
import { jitter, stepAt } from '../../../base/timing/retry-steps';
import type { SyncFailure, SyncFailureCode } from '../group/sync-failure';
import { type SyncTextKey, st } from '../sync-texts';
import { DEFAULT_SYNC_TIMING, DEVICE_AUTH_RETRY_MS, MAX_NETWORK_RETRY_MS, SERVER_PAUSE_PROBE_MS } from './sync-timing';

/**
 * Undefined is in the type so that the sets can be asked while there is no failure; the answer is
 * then false.
 */
const codes = (...members: SyncFailureCode[]): ReadonlySet<SyncFailureCode | undefined> => new Set(members);

/**
 * A code outside this set gets no retry timer. Codes in none of the sets, such as `too_large`, do
 * not stop the next ordinary trigger either.
 */
export const TRANSIENT = codes('network', 'server', 'rate_limited', 'conflict', 'device_auth');
export const NEEDS_USER = codes('held', 'group_gone', 'group_other_account');
export const SERVER_PAUSE = codes('account_inactive', 'account_required');
export const ACCOUNT_CODES = codes('device_auth', 'account_inactive', 'group_other_account', 'account_required');

/** `setup` stands in while a group is made or joined, where nothing is tried again by itself. */
const TEXTS: Record<SyncFailureCode, { status: SyncTextKey; setup?: SyncTextKey }> = {
  network: { status: 'sync.err.network', setup: 'sync.setup.network' },
  server: { status: 'sync.err.server', setup: 'sync.setup.server' },
  conflict: { status: 'sync.err.conflict', setup: 'sync.setup.server' },
  rate_limited: { status: 'sync.err.rateLimited', setup: 'sync.setup.rateLimited' },
  device_auth: { status: 'sync.err.deviceAuth', setup: 'sync.setup.deviceAuth' },
  auth: { status: 'sync.err.auth' },
  decrypt: { status: 'sync.err.decrypt', setup: 'sync.setup.decrypt' },
  newer: { status: 'sync.err.newer' },
  too_large: { status: 'sync.err.tooLarge' },
  held: { status: 'sync.err.held' },
  group_gone: { status: 'sync.err.groupGone' },
  group_other_account: { status: 'sync.err.groupOtherAccount' },
  account_inactive: { status: 'sync.err.accountInactive', setup: 'sync.setup.accountInactive' },
  account_required: { status: 'sync.err.accountRequired', setup: 'sync.setup.accountRequired' },
};

/**
 * Only the code is narrowed; the words follow the original failure. A `conflict` in the status
 * goes out as `server` with the text of `sync.err.conflict`, and `newer` during setup falls back
 * to its status text.
 */
export function describeFailure(lang: Lang, failure: SyncFailureCode, occasion: 'status' | 'setup') {
  const code: SyncErrorCode = failure === 'conflict' ? 'server' : failure === 'newer' ? 'unknown' : failure;
  return { code, message: st(lang, TEXTS[failure][occasion] ?? TEXTS[failure].status) };
}

/** `gateMs`: for so long the ordinary triggers start no round. `count` is of the failures in a row. */
export function decideRetry({ code, retryAfterMs }: SyncFailure, count: number, random: () => number) {
  // One delay serves both, so ordinary triggers stay quiet until the retry, which is not gated
  // itself.
  if (code === 'device_auth') {
    const delayMs = jitter(DEVICE_AUTH_RETRY_MS, random);
    return { retryMs: delayMs, gateMs: delayMs };
  }
  if (!TRANSIENT.has(code)) return { retryMs: null, gateMs: SERVER_PAUSE.has(code) ? SERVER_PAUSE_PROBE_MS : 0 };
  // `count` is 1 at the first failure, which takes step 0.
  const stepMs = stepAt(DEFAULT_SYNC_TIMING.retryDelaysMs, count - 1);
  // Network waits are capped, the others are raised to what the failure asks for: a `server` step
  // of 30 s with a `retryAfterMs` of 120,000 gives 120 s before jitter.
  const baseMs = code === 'network' ? Math.min(stepMs, MAX_NETWORK_RETRY_MS) : Math.max(stepMs, retryAfterMs ?? 0);
  return { retryMs: jitter(baseMs, random), gateMs: 0 };
}
