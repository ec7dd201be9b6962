// Decides when one source of the configuration is read. The hub may lie or flood, so reads that bring nothing new
// have a budget, and all reads a cap.
import { errName } from '../../../shared/base/error-name';
import { createTimerSlot } from '../../base/timing/timer-slot';
import { type ConfigContext, NEVER } from './config-context';
import { giveUpOn, type TopicState } from './topic-state';

export type ReadOutcome = {
  isProductive: boolean;
  /** The server wants to be left alone for so long. */
  pauseMs?: number;
  /** The source is not there at all, so no claim is proved false by it. */
  isMissing?: boolean;
};
export type RefetcherDeps = {
  source: string;
  topics: Readonly<Record<string, TopicState>>;
  read: () => Promise<ReadOutcome>;
  onFlood: (pausedUntil: number) => void;
};

const REFETCH_MIN_GAP_MS = 1_000;
/** A new version may take a moment to reach the server that answers us. */
const VERIFY_RETRY_MS = [500, 1_000, 2_000];
const WINDOW_MS = 300_000;
const REFETCH_BUDGET = 20;
const REFETCH_BUDGET_PAUSE_MS = 60_000;
const REFETCH_HARD_CAP = 120;

export function createRefetcher(context: ConfigContext, { source, topics, read, onFlood }: RefetcherDeps) {
  const { ended, timers, random, log, quietLog } = context;
  const now = timers.monotonicMs;
  const timer = createTimerSlot(timers);
  let reads: Array<{ at: number; isProductive: boolean }> = [];
  const counts = { fetches: 0, productive: 0, unproductive: 0, budgetPauses: 0, capPauses: 0, verifyGiveUps: 0 };
  let dueAt = NEVER;
  let isReading = false;
  /** The earliest time asked for by news that came during a read. */
  let pendingDue: number | null = null;
  let verifyStep = 0;
  let pausedUntil = NEVER;
  let floodPausedUntil = NEVER;
  ended.addEventListener('abort', timer.cancel);

  const wanted = () => Object.entries(topics).filter(([, { want }]) => want > 0);
  const hasTrustedClaim = () => wanted().some(([, { trustedWant, seen }]) => trustedWant > seen);

  function arm(askedAt: number) {
    const at = Math.max(askedAt, pausedUntil, hasTrustedClaim() ? NEVER : floodPausedUntil);
    if (timer.isSet() && dueAt <= at) return;
    dueAt = at;
    timer.set(at - now(), run);
  }

  function armForNews(at: number) {
    verifyStep = 0;
    arm(Math.max(at, (reads.at(-1)?.at ?? NEVER) + REFETCH_MIN_GAP_MS));
  }

  /** Arms the timer for the pause's end when a limit is reached. */
  function isOverLimit(): boolean {
    reads = reads.filter(({ at }) => now() - at < WINDOW_MS);
    const capping = reads.at(-REFETCH_HARD_CAP);
    const flooding = reads.filter(({ isProductive }) => !isProductive).at(-REFETCH_BUDGET);
    if (capping) {
      counts.capPauses++;
      pausedUntil = Math.max(pausedUntil, capping.at + WINDOW_MS);
      quietLog.warn(`cap:${source}`, 'batas keras ambil-ulang pengaturan tercapai; menunggu jendela', { source });
    } else if (flooding && !hasTrustedClaim()) {
      counts.budgetPauses++;
      floodPausedUntil = Math.max(now() + REFETCH_BUDGET_PAUSE_MS, flooding.at + WINDOW_MS);
      quietLog.warn(`flood:${source}`, 'anggaran anti-banjir habis (ambil-ulang tidak produktif); dijeda', { source });
      onFlood(floodPausedUntil);
    } else return false;
    arm(now());
    return true;
  }

  async function run() {
    if (wanted().length === 0 || isOverLimit()) return;
    const at = now();
    isReading = true;
    counts.fetches++;
    const outcome = await read().catch((error): ReadOutcome => {
      log.warn('ambil-ulang pengaturan gagal', { source, error: errName(error) });
      return { isProductive: false };
    });
    isReading = false;
    counts[outcome.isProductive ? 'productive' : 'unproductive']++;
    reads.push({ at, isProductive: outcome.isProductive });
    if (outcome.pauseMs) pausedUntil = now() + outcome.pauseMs;
    if (!ended.aborted) finish(outcome);
  }

  function finish({ isMissing }: ReadOutcome) {
    const newsAt = pendingDue;
    pendingDue = null;
    if (wanted().length === 0) return;
    if (newsAt !== null) return armForNews(newsAt);
    if (isMissing) return arm(now());
    const retryMs = VERIFY_RETRY_MS[verifyStep++];
    if (retryMs !== undefined) return arm(now() + retryMs);
    for (const [topic, state] of wanted()) {
      const message = 'versi pengaturan belum terlihat di sumber sesudah verifikasi; diserahkan ke jaring 15 mnt';
      quietLog.warn(`give-up:${topic}:${state.want}`, message, { topic, version: state.want, seen: state.seen });
      giveUpOn(state);
      counts.verifyGiveUps++;
    }
  }

  return Object.freeze({
    counts: () => ({ ...counts }),
    /** At some moment within that time, so that many desktops do not ask at once. */
    schedule(withinMs: number) {
      const at = now() + Math.round(random() * withinMs);
      if (isReading) pendingDue = Math.min(pendingDue ?? at, at);
      else armForNews(at);
    },
  });
}

export const pauseAfterRateLimit = (retryAfterMs: number | null) => Math.max(retryAfterMs ?? 0, 500);
