// Asks the account API for the topics' versions unprompted: seldom while the hub brings hints, often while it is down
// or has lied, and without a break while it is closed for a suspended account.
import type { ConfigMarkers } from '../../../shared/online/remote-config';
import { jitter, stepAt } from '../../base/timing/retry-steps';
import { createTimerSlot } from '../../base/timing/timer-slot';
import type { ConfigResult } from './config-api';
import { type ConfigContext, NEVER, SAFETY_POLL_MS } from './config-context';
import { type ConfigMode, decideMode, HUB_DOWN_AFTER_MS, type HubFacts, isLongPollMode } from './config-mode';
import type { MarkersMemory } from './markers-memory';

export type MarkersPollerDeps = {
  markers: MarkersMemory;
  hub: () => HubFacts;
  isSuspended: () => boolean;
  onMarkers: (markers: ConfigMarkers, via: string) => void;
};
/**
 * The circumstances a poll was sent under. The mode may change before the answer comes, and the
 * answer is judged by these.
 */
type Poll = { mode: ConfigMode; isLong: boolean; sentEtag: string | null; abort: AbortController };

const HUB_DOWN_POLL_MS = 45_000;
const SUSPENDED_WAIT_S = 25;
const LONG_POLL_MIN_GAP_MS = 2_000;
const WAITERS_FALLBACK_POLL_MS = 60_000;
const RECOVERY_LONG_POLL_MS = 300_000;
const SUSPENDED_FAILURE_BACKOFF_MS = [1_000, 2_000, 5_000, 15_000, 30_000, 60_000];
const SAFETY_FAILURE_BACKOFF_MS = [60_000, 120_000, 300_000];

export function createMarkersPoller({ ended, timers, random, log }: ConfigContext, deps: MarkersPollerDeps) {
  const { markers, hub, isSuspended, onMarkers } = deps;
  const now = timers.monotonicMs;
  const timer = createTimerSlot(timers);
  // Drawn anew after each poll, and kept in between so that repeated calls of arm do not shift the
  // due time.
  const drawGaps = () => ({ safetyMs: jitter(SAFETY_POLL_MS, random), hubDownMs: jitter(HUB_DOWN_POLL_MS, random) });
  const counts = { markersPolls: 0, longPolls: 0 };
  let gaps = drawGaps();
  let running: Poll | null = null;
  let lastTryAt = NEVER;
  let retryAt = NEVER;
  let distrustUntil = NEVER;
  let recoveringUntil = NEVER;
  let failures = 0;
  // Set when the server has too many waiters: the next poll then asks without waiting, once.
  let isNextPlain = false;
  let lastMode: ConfigMode = 'off';
  ended.addEventListener('abort', timer.cancel);

  const mode = () => decideMode({ hub: hub(), isSuspended: isSuspended(), recoveringUntil, now: now() });

  // Safe to repeat, since it works out the due time from the facts afresh. When a suspension ends
  // with the hub still away, lastMode starts five minutes of long polls to bridge the gap; a
  // connection or a new suspension cancels them.
  function arm() {
    if (isSuspended() || hub().isConnected) recoveringUntil = NEVER;
    else if (lastMode === 'suspended') recoveringUntil = now() + RECOVERY_LONG_POLL_MS;
    const current = mode();
    if (current !== lastMode) log.info('mode ConfigSync', { mode: current });
    lastMode = current;
    // While a poll runs no timer is set, as poll arms again at its end. The running one is aborted
    // only when the change is between waiting and plain polling, such as the hub connecting during
    // a long poll.
    if (!running) timer.set(Math.max(nextPollAt(current), retryAt) - now(), poll);
    else if (isLongPollMode(current) !== isLongPollMode(running.mode)) running.abort.abort();
  }

  // The due time before retryAt is considered. With the hub down since 100 s, a last try at 120 s
  // and a gap of 45 s, it is max(130, 165) = 165 s. With a connected hub the clock runs from the
  // last successful read, whoever made it, unless the hub is distrusted.
  function nextPollAt(current: ConfigMode) {
    const { downSince } = hub();
    if (isLongPollMode(current)) return now();
    if (downSince !== null) return Math.max(downSince + HUB_DOWN_AFTER_MS, lastTryAt + gaps.hubDownMs);
    return now() < distrustUntil ? Math.max(now(), lastTryAt + gaps.hubDownMs) : markers.lastReadAt() + gaps.safetyMs;
  }

  async function poll() {
    const isLong = isLongPollMode(mode()) && !isNextPlain;
    const own: Poll = { mode: mode(), isLong, sentEtag: markers.held()?.etag ?? null, abort: new AbortController() };
    running = own;
    counts.markersPolls++;
    if (isLong) counts.longPolls++;
    isNextPlain = false;
    lastTryAt = now();
    const result = await markers.read(isLong ? SUSPENDED_WAIT_S : 0, AbortSignal.any([ended, own.abort.signal]));
    if (ended.aborted) return;
    // Cleared before the closing arm, which would otherwise set no timer and end the polling.
    running = null;
    gaps = drawGaps();
    // A poll that was aborted for a change of mode comes back as failed. It is no fault of the
    // server, so it neither counts as a failure nor delays the next poll.
    if (result.kind !== 'failed' || !own.abort.signal.aborted) retryAt = decideRetryAt(result, own);
    if (result.kind === 'ok') onMarkers(result.value, isLong ? 'long-poll' : 'versions');
    arm();
  }

  // Gives the earliest time for the next poll. NEVER is minus infinity, so in the maximum taken by
  // arm it leaves the normal schedule alone.
  function decideRetryAt(result: ConfigResult<ConfigMarkers>, { mode: pollMode, isLong, sentEtag }: Poll): number {
    const after = (delayMs: number) => now() + jitter(delayMs, random);
    switch (result.kind) {
      case 'ok':
      case 'not_modified': {
        failures = 0;
        if (!isLong) return NEVER;
        // An answer with no tag, or with the very tag that was sent, means the server did not hold
        // the request for a change. Asking again after 2 s would be a busy loop, so the gap
        // becomes about a minute.
        const wasNotHeld = result.kind === 'ok' && (result.etag === null || result.etag === sentEtag);
        // Counted from the sending: a poll sent at 10 s and answered at 35 s is followed at once,
        // one answered at 10.1 s waits until 12 s.
        return wasNotHeld ? after(WAITERS_FALLBACK_POLL_MS) : lastTryAt + LONG_POLL_MIN_GAP_MS;
      }
      case 'unsupported':
        return now() + SAFETY_POLL_MS;
      case 'rate_limited':
        isNextPlain = result.code === 'too_many_waiters';
        log.info('penanda versi dibatasi laju', { errorCode: result.code, isLong });
        // The longer of the two wins: 90 s asked by the server outlasts the fallback of about 60
        // s.
        return Math.max(now() + (result.retryAfterMs ?? 0), after(WAITERS_FALLBACK_POLL_MS));
      case 'unauthorized':
      case 'rejected':
        log.info('penanda versi ditolak api', { kind: result.kind });
        return after(HUB_DOWN_POLL_MS);
      default: {
        log.info('penanda versi belum terbaca', { kind: result.kind, mode: pollMode });
        const steps = isLongPollMode(pollMode) ? SUSPENDED_FAILURE_BACKOFF_MS : SAFETY_FAILURE_BACKOFF_MS;
        const stepMs = stepAt(steps, failures++);
        // With the hub down, nextPollAt already spaces tries by about 45 s, so no backoff is
        // added.
        return pollMode === 'hub_down' ? NEVER : after(stepMs);
      }
    }
  }

  return Object.freeze({
    mode,
    stats: () => ({ ...counts, hubDistrusted: now() < distrustUntil }),
    /** After everything that may change the mode. */
    arm,
    distrustHub(until: number) {
      // Both refetchers can report a flood; an earlier end must not shorten the distrust.
      distrustUntil = Math.max(distrustUntil, until);
      arm();
    },
  });
}
