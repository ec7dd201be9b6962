// When a session's time is up, by this computer's clock.
import type { LiveViewInputPolicy } from '../../../../shared/app/settings';
import { liveViewHiddenEndMs } from '../../../../shared/sharing/live-view-geometry';
import { LIVE_VIEW_LIMITS } from '../../../../shared/sharing/live-view-limits';
import type { LiveViewEndReason } from '../../../../shared/sharing/live-view-vocabulary';
import type { LiveViewSession } from './session-record';

const { leaseDefaultS, leaseMaxS, readyTimeoutMs, pinTimeoutMs } = LIVE_VIEW_LIMITS;
const LEASE_TRUST_MIN_MS = 25_000;
const LEASE_TRUST_MAX_MS = leaseMaxS * 1_000 + 5_000;
const EXPIRES_MAX_MS = 24 * 60 * 60_000;

export type Deadlines = { leaseAt: number; expiresAt: number; skewMs: number };

/** A lease of an unlikely length shows that the two clocks differ: it is taken to have the usual one. */
export function localDeadlines(frame: { lease_until: string; expires_at: string }, now: number): Deadlines {
  const lease = Date.parse(frame.lease_until);
  const expires = Date.parse(frame.expires_at);
  if (Number.isNaN(lease) || Number.isNaN(expires)) return { leaseAt: now, expiresAt: now, skewMs: 0 };
  const aheadMs = lease - now;
  const skewMs = aheadMs >= LEASE_TRUST_MIN_MS && aheadMs <= LEASE_TRUST_MAX_MS ? 0 : aheadMs - leaseDefaultS * 1_000;
  return { leaseAt: lease - skewMs, expiresAt: Math.min(expires - skewMs, now + EXPIRES_MAX_MS), skewMs };
}

type TimeFacts = Pick<LiveViewSession, 'deadlines' | 'state' | 'startedAt' | 'pin' | 'hiddenSince'>;

export function decideTimeout(
  facts: TimeFacts,
  inputPolicy: LiveViewInputPolicy,
  now: number,
): LiveViewEndReason | null {
  const { deadlines, state, startedAt, pin, hiddenSince } = facts;
  const hasPassed = (since: number | null, spanMs: number) => since !== null && now - since >= spanMs;
  if (now >= deadlines.expiresAt) return 'expired';
  if (now >= deadlines.leaseAt) return 'lease_expired';
  if (state === 'ready' && hasPassed(startedAt, readyTimeoutMs)) return 'connect_timeout';
  if (state !== 'authorized' && pin && !pin.isChecking && hasPassed(pin.askedAt, pinTimeoutMs)) return 'pin_timeout';
  if (state === 'connected' && !pin && hasPassed(startedAt, readyTimeoutMs + pinTimeoutMs)) return 'connect_timeout';
  return hasPassed(hiddenSince, liveViewHiddenEndMs(inputPolicy)) ? 'viewer_hidden' : null;
}
