// Looks at the connection's statistics: for its path, for the video to adapt, and for the core to show.
import { LIVE_VIEW_LIMITS } from '../../../../shared/sharing/live-view-limits';
import { type ConnectionPath, readConnectionPath } from '../adaptation/connection-path';
import { type Counters, readSendSample } from '../adaptation/send-sample';
import type { StatsReport } from '../adaptation/stats-records';
import type { CancelTimer } from '../environment';
import type { SessionVideo } from '../video/session-video';
import type { SessionContext } from './session-context';

/**
 * Reads the connection's statistics on a repeating timer and makes one sample of each report. The
 * sample goes to the path, then to the video's adaptation, and last into a message. The counters
 * and the time of the last tick are carried over to the next one. `probePath` looks for the path
 * apart from the timer, and shares only `way` with the ticks.
 */
export type StatisticsDeps = {
  session: SessionContext;
  pc: RTCPeerConnection;
  video: Pick<SessionVideo, 'adapt' | 'hasPrefs' | 'statsV2'>;
  onPathChange: () => void;
};

const PROBE_PAUSE_MS = 100;

export function createStatistics({ session, pc, video, onPathChange }: StatisticsDeps) {
  const {
    sid,
    env: { timers },
  } = session;
  let way: Pick<ConnectionPath, 'path' | 'relayProto'> = { path: null, relayProto: null };
  let intervalMs: number = LIVE_VIEW_LIMITS.statsIntervalMs;
  let cancelTimer: CancelTimer | null = null;
  let counters: Counters = null;
  let lastTickAt: number | null = null;
  let isTicking = false;

  async function read(): Promise<StatsReport | null> {
    const report = await pc.getStats().catch(() => null);
    return session.isEnded() ? null : (report as StatsReport | null);
  }

  function notePath({ path, relayProto }: ConnectionPath) {
    // A report without a path leaves the last known one in place, and the same path again does not
    // call `onPathChange`.
    if (path === null || (path === way.path && relayProto === way.relayProto)) return;
    way = { path, relayProto };
    onPathChange();
  }

  /** The browser tells that it is connected a moment before its statistics do. */
  async function probePath(attempts: number) {
    // With 3 attempts it reads at most three times, 100 ms after each miss. A failed read counts
    // as a miss too.
    const report = await read();
    const found = report && readConnectionPath(report);
    if (found?.path) notePath(found);
    else if (attempts > 1 && !session.isEnded()) timers.after(PROBE_PAUSE_MS, () => probePath(attempts - 1));
  }

  async function tick() {
    // If `getStats` takes longer than the interval, the next tick is dropped. Two at once would
    // both measure from the same counters.
    if (isTicking) return;
    isTicking = true;
    const report = await read();
    isTicking = false;
    if (!report) return;
    const now = timers.monotonicMs();
    const sample = readSendSample(report, counters, now);
    counters = sample.counters;
    notePath(sample);
    // The first tick has no predecessor and takes the interval as its length. Later ones pass the
    // real gap, so a tick 1300 ms after the last counts as 1300 even if the interval is 1000.
    video.adapt(sample, now, lastTickAt === null ? intervalMs : now - lastTickAt);
    lastTickAt = now;
    // The video adapts in every connection state; only the message is held back.
    if (pc.connectionState !== 'connected' && pc.connectionState !== 'disconnected') return;
    const { fps, kbps, codec, rttMs, limitation, frameWidth, frameHeight, pairKind } = sample;
    // Spreading false or null adds nothing, so an absent value leaves its key out.
    const optional = { ...(video.hasPrefs() && { v2: video.statsV2(sample) }), ...(pairKind && { pairKind }) };
    session.send('liveViewEnc:stats', {
      sid,
      fps,
      kbps,
      codec,
      ...way,
      rttMs,
      limitation,
      frameWidth,
      frameHeight,
      ...optional,
    });
  }

  return Object.freeze({
    way: () => way,
    probePath,
    start() {
      if (!session.isEnded()) cancelTimer ??= timers.every(intervalMs, tick);
    },
    setInterval(nextMs: number, { isUrgent }: { isUrgent: boolean }) {
      const isNew = nextMs !== intervalMs;
      intervalMs = nextMs;
      // Before `start` the new interval is only stored, and `start` uses it.
      if (!cancelTimer) return;
      if (isNew) {
        cancelTimer();
        cancelTimer = timers.every(intervalMs, tick);
      }
      // A new timer begins its wait from zero. Going from 5000 to 1000 ms when 3000 have passed
      // would add another second, so it ticks at once. With no tick so far the gap is infinite,
      // which also ticks at once.
      if (isUrgent || (isNew && timers.monotonicMs() - (lastTickAt ?? -Infinity) >= intervalMs)) tick();
    },
    stop: () => cancelTimer?.(),
  });
}
