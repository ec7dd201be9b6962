// What to do after a link has ended by itself.
import {
  CLOSE,
  clampToUnit,
  closeReasonCode,
  fullJitter,
  isAbrupt,
  parseRetryAfter,
  UNCLEAR_AUTH_LIMIT,
} from '../../../../shared/online/hub-contract';
import type { LinkError } from '../texts/hub-texts';
import type { HubTiming } from '../timing';
import type { SocketEnd } from './socket-end';

export type LinkCounts = {
  /** Steps of the backoff so far. */
  readonly attempt: number;
  /** Refusals with 401 in a row that named no clear cause. */
  readonly unclearAuth: number;
};

export type Retry = LinkCounts & {
  readonly action: 'retry';
  readonly delayMs: number;
  readonly error?: LinkError;
  readonly severe?: true;
};
export type ReconnectDecision =
  | Retry
  | { readonly action: 'replaced' }
  | { readonly action: 'account_inactive' }
  | { readonly action: 'revoked'; readonly reason: string; readonly closeReason: string | null };

const FAILURE_KEYS = { proxy: 'err.proxy', proxy_auth: 'err.proxyAuth', tls: 'err.tls' } as const;

export function decide(
  end: SocketEnd,
  /** `connectedForMs` counts from the hello, and is 0 without one. */
  state: LinkCounts & { readonly connectedForMs: number },
  timing: HubTiming,
  random: () => number,
  nowMs: number,
): ReconnectDecision {
  const between = (min: number, max: number) => Math.round(min + clampToUnit(random(), 0.5) * Math.max(0, max - min));
  const base = state.connectedForMs >= timing.stableResetMs ? 0 : state.attempt;
  const retry = (delayMs: number, error?: LinkError): Retry => ({
    action: 'retry',
    delayMs,
    attempt: base + 1,
    unclearAuth: 0,
    ...(error && { error }),
  });
  const backOff = (error?: LinkError) =>
    retry(fullJitter(base, timing.backoffBaseMs, timing.backoffMaxMs, random), error);

  if (isAbrupt(end) && state.connectedForMs >= timing.quickRetryStableMs) {
    const delayMs = between(timing.quickRetryMinMs, timing.quickRetryMaxMs);
    return { ...retry(delayMs, end.kind === 'watchdog' ? { key: 'err.watchdog' } : undefined), attempt: 1 };
  }

  function afterClose(code: number, reason: string): ReconnectDecision {
    switch (code) {
      case CLOSE.REPLACED:
        return { action: 'replaced' };
      case CLOSE.REVOKED:
        return { action: 'revoked', reason: 'close 4003', closeReason: closeReasonCode(reason) };
      case CLOSE.ACCOUNT_INACTIVE:
        return { action: 'account_inactive' };
      case CLOSE.GOING_AWAY:
        return {
          ...retry(between(timing.goingAwayMinMs, timing.goingAwayMaxMs), { key: 'err.goingAway' }),
          attempt: 0,
        };
      case CLOSE.POLICY:
        return {
          ...retry(between(timing.policyBackoffMs, timing.policyBackoffMs * 1.1), { key: 'err.policy' }),
          severe: true,
        };
      default:
        return backOff();
    }
  }

  function afterUnauthorized(errorCode: string | null): ReconnectDecision {
    if (errorCode === 'invalid_token')
      return { action: 'revoked', reason: 'http 401 invalid_token', closeReason: null };
    const unclearAuth = state.unclearAuth + 1;
    // A token that is missing was taken off on the way, by a proxy perhaps. That says nothing about the device.
    if (errorCode !== 'missing_token' && unclearAuth >= UNCLEAR_AUTH_LIMIT) {
      return { action: 'revoked', reason: `http 401 x${unclearAuth}`, closeReason: null };
    }
    return { ...backOff({ key: 'err.unauthorized' }), unclearAuth, severe: true };
  }

  function afterRateLimit(retryAfter: string | null): Retry {
    const askedMs = parseRetryAfter(retryAfter, nowMs) ?? timing.backoffMaxMs;
    const waitMs = Math.min(Math.max(askedMs, timing.backoffBaseMs), timing.retryAfterMaxMs);
    const delayMs = between(waitMs, waitMs + Math.min(waitMs / 10, 5_000));
    return retry(delayMs, { key: 'err.rateLimited', params: { seconds: Math.ceil(delayMs / 1_000) } });
  }

  switch (end.kind) {
    case 'failed':
      return backOff({ key: end.reason ? FAILURE_KEYS[end.reason] : 'err.network' });
    case 'watchdog':
      return backOff({ key: 'err.watchdog' });
    case 'hello_timeout':
      return backOff({ key: 'err.helloTimeout' });
    case 'close':
      return afterClose(end.code, end.reason);
    case 'http':
      if (end.status === 401) return afterUnauthorized(end.errorCode);
      if (end.status === 429) return afterRateLimit(end.retryAfter);
      return backOff({ key: 'err.server', params: { status: end.status } });
  }
}
