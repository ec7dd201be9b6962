// Letting go of a dragged service must not count as a click on it.
const QUIET_AFTER_MS = 250;
let lastEndAt = Number.NEGATIVE_INFINITY;

export function markDragEnd() {
  lastEndAt = performance.now();
}

export const hasJustDragged = () => performance.now() - lastEndAt < QUIET_AFTER_MS;
