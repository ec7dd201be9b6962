// Runs the engine's rounds, and keeps what follows from their results: the status, the next push, the next retry.
import { attempt, attemptAsync } from '../../../../shared/base/attempt';
import { createEvent } from '../../../../shared/base/event';
import type { SyncStatus } from '../../../../shared/online/sync-status';
import { createTimerSlot } from '../../../base/timing/timer-slot';
import type { RoundOptions, RoundResult } from '../engine/sync-engine';
import { failed, type SyncFailure } from '../group/sync-failure';
import { describeStatus } from './describe-status';
import { decideRetry, NEEDS_USER } from './failure-rules';
import type { ActiveGroup, Membership } from './membership';
import { createRoundQueue, type RoundReason } from './round-queue';
import type { SyncDeps } from './sync-deps';
import { CREDENTIAL_CHECK_MIN_MS, DEFAULT_SYNC_TIMING } from './sync-timing';

export type Rounds = ReturnType<typeof createRounds>;

const GATED_REASONS: readonly RoundReason[] = ['start', 'interval', 'change', 'wake', 'hub-changed'];
const UNEXPECTED: Readonly<Record<string, string>> = {
  create: 'membuat grup sinkron gagal tak terduga',
  recreate: 'membuat ulang grup sinkron gagal tak terduga',
};

export function createRounds({ settings, hub, timers, lang, now, random, log }: SyncDeps, membership: Membership) {
  const statusChanged = createEvent<SyncStatus>((err) => log.error('listener status sinkron gagal', { err }));
  const [detectTimer, pushTimer, retryTimer] = [
    createTimerSlot(timers),
    createTimerSlot(timers),
    createTimerSlot(timers),
  ];
  const queue = createRoundQueue(runQueued);
  let life: 'new' | 'started' | 'stopped' = 'new';
  let isRunning = false;
  /** Since the last good round. `count` is of the failures in a row; until `gateUntil` ordinary triggers start nothing. */
  let trouble: { failure: SyncFailure; count: number; gateUntil: number } | null = null;
  let firstChangeAt = 0;
  let credentialsCheckedAt = Number.NEGATIVE_INFINITY;
  let published = '';

  const status = () =>
    describeStatus(membership, { isRunning, failure: trouble?.failure ?? null, lang: lang(), now: now() });

  function publish() {
    const current = status();
    const text = JSON.stringify(current);
    if (text === published) return;
    published = text;
    statusChanged.emit(current);
  }

  const requestRound = (reason: RoundReason) =>
    queue.round(reason).catch((err) => log.error('putaran sinkron gagal tak terduga', { err }));

  const failureCode = () => trouble?.failure.code;
  const isGated = () => trouble !== null && timers.monotonicMs() < trouble.gateUntil;
  const waitsForUser = () =>
    failureCode() === 'held' ? !!membership.active()?.engine.status().hold : NEEDS_USER.has(failureCode());

  async function runQueued(reason: RoundReason) {
    if (life === 'stopped') return;
    membership.load();
    const group = membership.active();
    if (!group) return publish();
    const overridesWait = reason === 'manual' || (reason === 'hub-account' && failureCode() === 'group_other_account');
    if (!overridesWait && waitsForUser()) return;
    if (GATED_REASONS.includes(reason) && isGated()) return;
    await run(group, reason);
  }

  /** Only from inside a job of the queue. `isKept` may refuse a failure, which then leaves no trace here. */
  async function run(
    group: ActiveGroup,
    reason: string,
    options?: RoundOptions,
    isKept: (failure: SyncFailure) => boolean = () => true,
  ): Promise<RoundResult> {
    pushTimer.cancel();
    isRunning = true;
    publish();
    const result = await attemptAsync(
      () => group.engine.round(group, options),
      (err) => {
        log.error(UNEXPECTED[reason] ?? 'putaran sinkron gagal tak terduga', { err });
        return failed('server');
      },
    );
    isRunning = false;
    if (result.ok) recordSuccess(group, result, reason);
    else if (isKept(result.failure)) recordFailure(result.failure, reason);
    else return result;

    const hasNewChange = group.engine.takeDirty();
    publish();
    // After a failure the retry takes along what is pending.
    if (result.ok && (hasNewChange || group.engine.hasPending())) schedulePush();
    return result;
  }

  function recordSuccess(group: ActiveGroup, result: RoundResult & { ok: true }, reason: string) {
    const { version, pushed, applied, stale } = result;
    clearFailure();
    const lastSyncedAt = new Date(now()).toISOString();
    membership.remember(group, { lastSyncedAt, remoteVersion: version, ...(stale && { rollbackAt: now() }) });
    if (result.failed > 0) log.warn('sebagian data sinkron belum bisa diterapkan', { count: result.failed });
    log.debug('putaran sinkron selesai', { reason, version, pushed, applied });
  }

  function recordFailure(failure: SyncFailure, reason: string) {
    const count = (trouble?.count ?? 0) + 1;
    log.warn('putaran sinkron gagal', { reason, errorCode: failure.code, count });
    const { retryMs, gateMs } = decideRetry(failure, count, random);
    trouble = { failure, count, gateUntil: timers.monotonicMs() + gateMs };
    if (retryMs !== null && life === 'started') retryTimer.set(retryMs, () => requestRound('retry'));
    else retryTimer.cancel();
    if (failure.code === 'device_auth') checkCredentials();
  }

  function clearFailure() {
    trouble = null;
    retryTimer.cancel();
  }

  /** The link reads its credentials anew when it connects, and pairs again if the hub refuses them. */
  function checkCredentials() {
    if (life === 'stopped' || timers.monotonicMs() - credentialsCheckedAt < CREDENTIAL_CHECK_MIN_MS) return;
    if (['replaced', 'revoked', 'unpaired'].includes(hub.status().connection)) return;
    credentialsCheckedAt = timers.monotonicMs();
    log.info('hub sinkron menolak token perangkat; klien hub memeriksa ulang kredensialnya');
    attempt(hub.reconnect, (err) => log.warn('klien hub gagal diminta menyambung ulang', { err }));
  }

  function schedulePush() {
    if (life !== 'started' || !settings.get().sync.auto) return;
    const { pushDebounceMs, pushMaxDelayMs } = DEFAULT_SYNC_TIMING;
    if (!pushTimer.isSet()) firstChangeAt = timers.monotonicMs();
    const leftMs = firstChangeAt + pushMaxDelayMs - timers.monotonicMs();
    pushTimer.set(Math.min(pushDebounceMs, leftMs), () => requestRound('change'));
  }

  function detect() {
    const engine = membership.active()?.engine;
    const hasNewChange = engine?.detect();
    const isBack = !isRunning && failureCode() === 'held' && !waitsForUser(); // what was missing, by itself
    if (isBack) clearFailure();
    publish(); // a hold shows at once
    // While a round runs, what is pending is on its way; the round's end looks again.
    if (!isRunning && !waitsForUser() && (isBack || hasNewChange || engine?.hasPending())) schedulePush();
  }

  function cancelTimers() {
    for (const timer of [detectTimer, pushTimer, retryTimer]) timer.cancel();
  }

  return Object.freeze({
    status,
    onStatus: statusChanged.on,
    publish,
    exclusive: queue.exclusive,
    whenIdle: queue.whenIdle,
    requestRound,
    run,
    waitsForUser,
    failureCode,
    clearFailure,
    checkCredentials,

    /** The cause of the failures may be gone: the retries begin at their first step again. */
    requestAfresh(reason: RoundReason) {
      if (trouble) trouble.count = 0;
      if (reason !== 'wake' || !isGated()) retryTimer.cancel();
      requestRound(reason);
    },
    noteLocalChange() {
      if (life === 'started' && membership.active()) detectTimer.set(DEFAULT_SYNC_TIMING.detectDebounceMs, detect);
    },
    /** When the group is left. */
    reset() {
      cancelTimers();
      clearFailure();
    },

    start() {
      life = 'started';
      // After a crash a difference may be a write that was lost. From the first look on it is an edit, also while the
      // keyring is still closed.
      membership.localEngine()?.detect();
    },
    stop() {
      life = 'stopped';
      // The next run would take an unseen edit of what sync has written for a write that was lost, and undo it.
      if (detectTimer.isSet()) membership.active()?.engine.detect();
      cancelTimers();
    },
  });
}
