// When a drag ended: letting go of a service must not count as a click on it.
const QUIET_AFTER_MS = 250;
let lastEndAt = Number.NEGATIVE_INFINITY;

export function markDragEnd(now = performance.now()) {
  lastEndAt = now;
}

export const hasJustDragged = (now = performance.now()) => now - lastEndAt < QUIET_AFTER_MS;
