// When a failed service tries again, and after which failures.
import type { ServiceLoadError } from '../../../../shared/services/runtime-state';

const SECOND = 1_000;
const MINUTE = 60 * SECOND;
const SLOW_RETRIES_MS = [2 * MINUTE, 5 * MINUTE, 15 * MINUTE] as const;

/** 5, 10, 20, 40 and then always 60 seconds. */
export const networkRetryDelay = (attempt: number) =>
  Math.min(60 * SECOND, 5 * SECOND * 2 ** (Math.max(1, attempt) - 1));

/** After a crashed page was given up: 2, 5 and then always 15 minutes. */
export const giveUpRetryDelay = (attempt: number) =>
  SLOW_RETRIES_MS[Math.min(Math.max(1, Math.trunc(attempt)), SLOW_RETRIES_MS.length) - 1]!;

/** When the network is back, so that not all services load in the same moment. */
export function retryNowDelay(index: number, random: number): number {
  const fraction = Number.isFinite(random) ? Math.min(1, Math.max(0, random)) : 0;
  return Math.floor(Math.min(3 * SECOND, index * 250) + fraction * 1.5 * SECOND);
}

const RETRIED_ON_WAKE: ReadonlySet<string> = new Set([
  'offline',
  'dns',
  'timeout',
  'refused',
  'system_proxy',
  'generic',
]);

/** Whether activating the service or a network that is back makes a new attempt worthwhile. */
export const retriesLoadOnWake = (error: ServiceLoadError | null | undefined) =>
  !!error && RETRIED_ON_WAKE.has(error.kind);

/** Not a page that was stopped because it broke the rules. */
export const retriesCrashOnWake = (error: ServiceLoadError | null | undefined) =>
  error?.kind === 'crashed' && error.code === 'crashed';

export const isoTime = (at: number) => new Date(at).toISOString();
