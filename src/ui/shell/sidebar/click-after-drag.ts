// Letting go of a dragged service must not count as a click on it.
const QUIET_AFTER_MS = 250;
let lastEndAt = Number.NEGATIVE_INFINITY;

export function markDragEnd(now = performance.now()) {
  lastEndAt = now;
}

/** The button is still down, and its release may come much later. */
export function markDragGivenUp() {
  const waiting = new AbortController();
  const options = { capture: true, signal: waiting.signal };
  const end = () => {
    waiting.abort();
    markDragEnd();
  };
  window.addEventListener('pointerup', end, options);
  window.addEventListener('pointerdown', () => waiting.abort(), options); // it was let go outside the window
}

export const hasJustDragged = (now = performance.now()) => now - lastEndAt < QUIET_AFTER_MS;
