// All that sets off a round by itself. It is followed only while this computer belongs to a group.
import { createEndings } from '../../../../shared/base/endings';
import type { Unsubscribe } from '../../../../shared/base/event';
import type { HubStatus } from '../../../../shared/online/hub-status';
import { createTimerSlot } from '../../../base/timing/timer-slot';
import type { SyncFailureCode } from '../group/sync-failure';
import type { LocalAdapter } from '../local/local-adapter';
import { ACCOUNT_CODES } from './failure-rules';
import { type RoundReason, weightier } from './round-queue';
import type { Rounds } from './rounds';
import type { SyncDeps } from './sync-deps';
import { DEFAULT_SYNC_TIMING, HUB_CHANGED_DEBOUNCE_MS, WAKE_DEBOUNCE_MS } from './sync-timing';

/**
 * Turns timers, local changes, network, system resume and news of the hub into requests for
 * rounds. Signals that tend to come in bunches first pass a timer slot, so a bunch ends in one
 * request. News of the hub's status counts only if it may have removed the cause of the last
 * failure, which is judged by comparing the previous status with the new one. The function that is
 * returned ends every subscription and timer together.
 */
const identityOf = ({ device }: HubStatus) => (device ? `${device.deviceId}|${device.accountId ?? ''}` : '');

/** Whether the news of the link may have taken away the cause of the last failure. */
function decideResume(code: SyncFailureCode | undefined, before: HubStatus, after: HubStatus): RoundReason | null {
  // Compares device and account together, so the same device under another account counts as new:
  // 'd1|a' against 'd1|b'. No device gives an empty string, while a device without an account
  // gives 'd1|', so pairing is noticed too. It is checked first and wins over the rules below.
  if (ACCOUNT_CODES.has(code) && identityOf(before) !== identityOf(after)) return 'hub-account';
  // Only the step from inactive to active counts. A status that merely repeats "active" sets off
  // nothing.
  if (code === 'account_inactive' && before.accountInactive && !after.accountInactive) return 'hub';
  // Needs the change into 'connected'. A link that was connected all along brings no new hope for
  // a refused device.
  const hasConnected = before.connection !== 'connected' && after.connection === 'connected';
  return code === 'device_auth' && hasConnected ? 'hub' : null;
}

export function followTriggers(deps: SyncDeps, rounds: Rounds, adapter: Pick<LocalAdapter, 'onChange'>): Unsubscribe {
  const { hub, timers, onNetworkOnline, onSystemResume, log } = deps;
  // Three slots, so that a wake, a resume and a signal of the hub do not cancel one another's
  // wait.
  const [wakeTimer, resumeTimer, hubTimer] = [
    createTimerSlot(timers),
    createTimerSlot(timers),
    createTimerSlot(timers),
  ];
  // The starting point for the first comparison. Without it the first news would have no earlier
  // status to be measured against.
  let hubStatus = hub.status();
  let resumeReason: RoundReason | null = null;

  // Network and system resume share one slot, as both tend to come together when a computer wakes.
  // Whether sync waits for the user is asked when the timer fires, not when the event comes, so a
  // hold that arises meanwhile is respected.
  const wake = () => wakeTimer.set(WAKE_DEBOUNCE_MS, () => rounds.waitsForUser() || rounds.requestAfresh('wake'));

  function resume(reason: RoundReason) {
    // An earlier reason counts only while its timer still runs; resumeReason itself is not cleared
    // afterwards. The weightier of the two is kept, so a lesser reason that comes later cannot
    // replace 'hub-account'.
    const chosen = weightier(resumeTimer.isSet() ? resumeReason : null, reason);
    resumeReason = chosen;
    resumeTimer.set(WAKE_DEBOUNCE_MS, () => rounds.requestAfresh(chosen));
  }

  function takeHubStatus(next: HubStatus) {
    const errorCode = rounds.failureCode();
    const reason = decideResume(errorCode, hubStatus, next);
    // Replaced even when nothing resumes, so that the next comparison starts from the latest
    // status. It must come after decideResume, which needs the old one.
    hubStatus = next;
    if (reason === 'hub-account') log.info('perangkat hub berganti; sinkron diperiksa lagi', { errorCode });
    if (reason) resume(reason);
  }

  /** The wait is not extended: a steady stream of changes elsewhere must not put the round off. */
  function takeSyncChanged() {
    // A signal at 1.5 s is dropped, and the timer set at 0 s still fires on time. The round that
    // it starts covers both.
    if (hubTimer.isSet()) return;
    hubTimer.set(HUB_CHANGED_DEBOUNCE_MS, () => {
      log.debug('putaran sinkron dari sync_changed hub');
      rounds.requestRound('hub-changed');
    });
  }

  // Mixes unsubscribers, timer enders and the cancels of the three slots. A new trigger must add
  // its ending here, or it would outlive the membership. The start delay counts from the moment
  // the triggers are followed, so it also runs after a group is formed.
  return createEndings([
    adapter.onChange(rounds.noteLocalChange),
    timers.after(DEFAULT_SYNC_TIMING.startDelayMs, () => rounds.requestRound('start')),
    timers.every(DEFAULT_SYNC_TIMING.intervalMs, () => rounds.requestRound('interval')),
    onNetworkOnline(wake),
    onSystemResume(wake),
    hub.onStatus(takeHubStatus),
    hub.onAccountChanged(() => rounds.failureCode() === 'account_inactive' && resume('hub')),
    hub.onSyncChanged(takeSyncChanged),
    wakeTimer.cancel,
    resumeTimer.cancel,
    hubTimer.cancel,
  ]).endAll;
}
