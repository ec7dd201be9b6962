// Counts the blocked requests, and tells of them at most once a second.
import { createEvent, type Listener } from '../../../../shared/base/event';
import type { PrivacyStats } from '../../../../shared/privacy/privacy-stats';
import { describeError } from '../../../base/logging/describe-error';
import type { Logger } from '../../../base/logging/log';
import { createTimerSlot } from '../../../base/timing/timer-slot';
import type { Timers } from '../../../base/timing/timers';
import type { BundleManifest } from './probe-bundle';

const REPORT_INTERVAL_MS = 1_000;

export type StatsTrackerDeps = { timers: Timers; log: Pick<Logger, 'warn'> };

export function createStatsTracker({ timers, log }: StatsTrackerDeps) {
  const reported = createEvent<PrivacyStats>((error) =>
    log.warn('listener statistik privasi gagal', { error: describeError(error) }),
  );
  const nextReport = createTimerSlot(timers);
  const counts = new Map<string, number>();
  let totalBlocked = 0;
  let bundle: BundleManifest | null = null;
  // With minus infinity the first delay comes out as minus infinity, so the first change counts as
  // long overdue.
  let lastReportMs = Number.NEGATIVE_INFINITY;

  // Each call builds a new object from the present counts. Spreading a null bundle adds nothing,
  // so without one the keys rules and lists are absent, while listsVersion is null.
  const stats = (): PrivacyStats => ({
    blockedByService: Object.fromEntries(counts),
    totalBlocked,
    listsVersion: bundle?.version ?? null,
    ...(bundle && {
      rules: bundle.rules.total,
      lists: bundle.lists.map(({ id, name, part, homepage, license, version }) => ({
        id,
        name,
        kind: part,
        homepage,
        license,
        version,
      })),
    }),
  });

  function noteChange() {
    if (nextReport.isSet()) return;
    // Waits for what is left of the interval: after a report at 5,000, a change at 5,300 gives 700
    // ms, one at 7,000 gives a negative delay. The figures are gathered when the timer fires, so
    // changes made during the wait share one report.
    nextReport.set(lastReportMs + REPORT_INTERVAL_MS - timers.monotonicMs(), () => {
      lastReportMs = timers.monotonicMs();
      reported.emit(stats());
    });
  }

  return Object.freeze({
    stats,
    onStats: (listener: Listener<PrivacyStats>) => reported.on(listener),
    count(serviceId: string) {
      counts.set(serviceId, (counts.get(serviceId) ?? 0) + 1);
      totalBlocked++;
      noteChange();
    },
    /** The total stays. */
    forget(serviceId: string) {
      // An unknown id deletes nothing and causes no report.
      if (counts.delete(serviceId)) noteChange();
    },
    setBundle(manifest: BundleManifest | null) {
      bundle = manifest;
      noteChange();
    },
  });
}
