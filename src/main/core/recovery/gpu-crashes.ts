// Decides when the graphics process has crashed so often that it is better to draw without it. Crashes that follow each
// other closely are one episode; the second episode within two days is one too many.
const EPISODE_MS = 10 * 60_000;
const COUNTS_FOR_MS = 48 * 60 * 60_000;
const TOO_MANY_EPISODES = 2;
const MAX_KEPT = 8;
const FUTURE_SKEW_MS = 5 * 60_000; // the clock may have been corrected since

export const countsAsGpuCrash = ({ type, reason }: { type: string; reason: string }): boolean =>
  type === 'GPU' && (reason === 'crashed' || reason === 'launch-failed');

/** The first crash of each episode; `times` ascend. An episode does not grow with its later crashes. */
export function gpuCrashEpisodes(times: readonly number[]): number[] {
  const starts: number[] = [];
  for (const time of times) {
    const last = starts.at(-1);
    if (last === undefined || time - last >= EPISODE_MS) starts.push(time);
  }
  return starts;
}

/** Keeps the starts of episodes before any other crash. */
export function trimHistory(times: readonly number[]): number[] {
  if (times.length <= MAX_KEPT) return [...times];
  const starts = gpuCrashEpisodes(times).slice(-MAX_KEPT);
  const places = MAX_KEPT - starts.length;
  const others = times.filter((time) => !starts.includes(time));
  return [...starts, ...others.slice(others.length - places)].sort((a, b) => a - b);
}

/** `history`: ISO times of earlier crashes, perhaps of earlier runs. */
export function recordGpuCrash(history: readonly string[], nowMs: number) {
  const known = history
    .map((time) => Date.parse(time))
    .filter((time) => time <= nowMs + FUTURE_SKEW_MS && nowMs - time < COUNTS_FOR_MS);
  const times = [...known, nowMs].sort((a, b) => a - b);
  return {
    history: trimHistory(times).map((time) => new Date(time).toISOString()),
    isTooMuch: gpuCrashEpisodes(times).length >= TOO_MANY_EPISODES,
  };
}
