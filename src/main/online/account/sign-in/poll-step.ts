// What a sign-in does when a request brought no tokens.
import type { ApiFailure } from '../api-result';

export type SignInFailure =
  'offline' | 'server' | 'rate_limited' | 'expired' | 'access_denied' | 'invalid_grant' | 'unknown';
export type PollStep<Code> = { fail: Code } | { waitMs: number; intervalMs: number; offline: boolean };

const maxBackoffMs = 60_000;
const MAX_WAIT_MS = 300_000;
const SLOW_DOWN_MS = 5_000;

export function startFailureCode(failure: ApiFailure): SignInFailure {
  if (failure.kind === 'network') return 'offline';
  return failure.kind === 'http' && failure.status === 429 ? 'rate_limited' : 'server';
}

export function nextAfterFailure(failure: ApiFailure, intervalMs: number): PollStep<SignInFailure> {
  const wait = (waitMs: number) => ({ waitMs, intervalMs, offline: failure.kind === 'network' });
  const doubledMs = Math.min(2 * intervalMs, maxBackoffMs);
  if (failure.kind === 'network') return wait(intervalMs);
  if (failure.kind === 'bad_response') return wait(doubledMs);

  const { code, status, details, retryAfterMs } = failure;
  if (code === 'authorization_pending') return wait(intervalMs);
  if (code === 'slow_down') {
    const askedMs = Number.isInteger(details?.['interval']) ? Number(details?.['interval']) * 1_000 : 0;
    const slowerMs = Math.max(intervalMs + SLOW_DOWN_MS, askedMs <= MAX_WAIT_MS ? askedMs : 0);
    return { ...wait(slowerMs), intervalMs: slowerMs };
  }
  if (code === 'access_denied' || code === 'invalid_grant') return { fail: code };
  if (code === 'expired_token') return { fail: 'expired' };
  if (status === 429) return wait(Math.min(Math.max(retryAfterMs ?? 0, intervalMs), MAX_WAIT_MS));
  return status >= 500 ? wait(doubledMs) : { fail: 'server' };
}
