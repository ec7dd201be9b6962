// How well the automation of each service has worked in the last hour.
import type { AutomationHealth } from '../../../shared/assistant/send-guard-status';

const HEALTH_WINDOW_MS = 3_600_000;
const FAILING_STREAK = 3;
/** Other failures, such as a chat that does not exist, say nothing about the automation. */
const AUTOMATION_FAILURE_CODES: ReadonlyArray<string | null> = ['timeout', 'failed'];

export type AutomationRunReport = {
  readonly serviceType: string;
  readonly ok: boolean;
  readonly code?: string | null;
  readonly diag?: { readonly degraded?: boolean } | null;
};

type Track = { failures: number[]; lastDegradedAt: number | null };

/** Until when the service counts as failing, and as degraded. */
function resolveEnds({ failures, lastDegradedAt }: Track) {
  const streakStart = failures.at(-FAILING_STREAK);
  return {
    failing: streakStart === undefined ? 0 : streakStart + HEALTH_WINDOW_MS,
    degraded: lastDegradedAt === null ? 0 : lastDegradedAt + HEALTH_WINDOW_MS,
  };
}

export type HealthTracker = ReturnType<typeof createHealthTracker>;

export function createHealthTracker() {
  const tracks = new Map<string, Track>();

  return Object.freeze({
    record(id: string, { ok, code = null, diag }: AutomationRunReport, now: number) {
      const track = tracks.get(id) ?? { failures: [], lastDegradedAt: null };
      tracks.set(id, track);
      if (diag?.degraded) track.lastDegradedAt = now;
      if (ok) track.failures = [];
      else if (AUTOMATION_FAILURE_CODES.includes(code))
        track.failures = [...track.failures, now].slice(-FAILING_STREAK);
    },
    health(id: string, now: number): Exclude<AutomationHealth, 'disabled'> {
      const track = tracks.get(id);
      if (!track) return 'ok';
      const { failing, degraded } = resolveEnds(track);
      return failing > now ? 'failing' : degraded > now ? 'degraded' : 'ok';
    },
    /** When time alone next changes the health of a service. */
    nextExpiry(now: number): number | null {
      const ends = [...tracks.values()]
        .flatMap((track) => Object.values(resolveEnds(track)))
        .filter((end) => end > now);
      return ends.length > 0 ? Math.min(...ends) : null;
    },
    forget: (id: string) => void tracks.delete(id),
    clear: () => tracks.clear(),
  });
}
