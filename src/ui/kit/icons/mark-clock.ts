// Keeps animated brand marks in step, so that one that takes another's place goes on where that one was.
import { useEffect, useState } from 'react';

const MAX_GAP_MS = 250;
const clock = { startedAt: 0, liveMarks: 0, lastGoneAt: Number.NEGATIVE_INFINITY };

export const resolveMarkPhase = ({ startedAt, liveMarks, lastGoneAt }: typeof clock, now: number): number =>
  liveMarks > 0 || now - lastGoneAt <= MAX_GAP_MS ? Math.max(0, Math.floor(now - startedAt)) : 0;

/** How many milliseconds into its animation the mark begins. */
export function useMarkEpoch(isAnimated: boolean): number {
  const [phase] = useState(() => (isAnimated ? resolveMarkPhase(clock, performance.now()) : 0));

  useEffect(() => {
    if (!isAnimated) return;
    if (phase === 0) clock.startedAt = performance.now();
    clock.liveMarks++;
    return () => {
      clock.liveMarks--;
      clock.lastGoneAt = performance.now();
    };
  }, [isAnimated, phase]);

  return phase;
}
