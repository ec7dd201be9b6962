// Asks a failed profile's proxy again and again, with growing waits, until its services can come back.
import { attempt } from '../../../../shared/base/attempt';
import { createEvent } from '../../../../shared/base/event';
import type { Logger } from '../../../base/logging/log';
import { stepAt } from '../../../base/timing/retry-steps';
import { createTimerSlot, type TimerSlot } from '../../../base/timing/timer-slot';
import type { Timers } from '../../../base/timing/timers';
import { DEFAULT_TIMING } from '../network-timing';
import type { ProfileReach } from './profile-reach';
import type { ProfileStatuses } from './profile-statuses';

export type RecoveryDeps = {
  reach: Pick<ProfileReach, 'specOf' | 'probeNow'>;
  statuses: Pick<ProfileStatuses, 'fail'>;
  timers: Timers;
  log: Logger;
};
export type Recovery = ReturnType<typeof createRecovery>;
/** The profile's proxy answers again, and the service has waited for it. */
export type Recovered = { readonly profileId: string; readonly serviceId: string };
type Entry = { readonly timer: TimerSlot; readonly serviceIds: Set<string>; attempt: number };

export function createRecovery({ reach, statuses, timers, log }: RecoveryDeps) {
  const entries = new Map<string, Entry>();
  const recovered = createEvent<Recovered>((err) => log.error('pendengar pemulihan profil gagal', { err }));
  let isStopped = false;

  function wait(profileId: string, entry: Entry) {
    if (!entry.timer.isSet())
      entry.timer.set(stepAt(DEFAULT_TIMING.recoveryDelaysMs, entry.attempt++), () => runRecovery(profileId));
  }

  async function runRecovery(profileId: string) {
    const entry = entries.get(profileId);
    if (!entry) return;
    entry.timer.cancel();
    const spec = attempt(
      () => reach.specOf(profileId),
      () => null,
    );
    if (!spec) return wait(profileId, entry);
    const result = await reach.probeNow(profileId, spec);
    if (entries.get(profileId) !== entry) return;
    if (!result.ok) {
      statuses.fail(profileId, result.error);
      return wait(profileId, entry);
    }
    cancelRecovery(profileId);
    log.info('proxy profil terjangkau lagi; layanan dimuat ulang', { profileId });
    for (const serviceId of entry.serviceIds) recovered.emit({ profileId, serviceId });
  }

  function cancelRecovery(profileId: string) {
    entries.get(profileId)?.timer.cancel();
    entries.delete(profileId);
  }

  return Object.freeze({
    /** All services of a profile share one wait and one probe. */
    scheduleRecovery(profileId: string, serviceId: string) {
      if (isStopped) return;
      const entry = entries.get(profileId) ?? { timer: createTimerSlot(timers), serviceIds: new Set(), attempt: 0 };
      entries.set(profileId, entry);
      entry.serviceIds.add(serviceId);
      wait(profileId, entry);
    },
    /** Now instead of at the end of the wait. */
    kickRecovery: (profileId: string) => void runRecovery(profileId),
    onRecovered: recovered.on,
    waitingProfiles: () => [...entries.keys()],
    cancelRecovery,
    cancelRecoveryFor(serviceId: string) {
      for (const [profileId, { serviceIds }] of entries) {
        if (serviceIds.delete(serviceId) && serviceIds.size === 0) cancelRecovery(profileId);
      }
    },
    stop() {
      isStopped = true;
      for (const profileId of entries.keys()) cancelRecovery(profileId);
    },
  });
}
