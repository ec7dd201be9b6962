// The pace that all inbox streams of one link share.
export type DevicePace = ReturnType<typeof createDevicePace>;

/** All times are monotonic. */
export function createDevicePace(framesPerSecond: number) {
  let latestFrames: number[] = [];
  let pausedUntil = Number.NEGATIVE_INFINITY;

  return Object.freeze({
    count(sentAt: number) {
      latestFrames = [...latestFrames, sentAt].slice(-framesPerSecond);
    },
    nextSlot: () => (latestFrames.length < framesPerSecond ? Number.NEGATIVE_INFINITY : latestFrames[0]! + 1_000),
    /** The hub has asked for it. */
    pause(until: number) {
      pausedUntil = Math.max(pausedUntil, until);
    },
    pausedUntil: () => pausedUntil,
  });
}
