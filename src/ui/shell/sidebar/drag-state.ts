// Whether a service is being dragged, for everything that must not take the end of a drag for a click.
const QUIET_AFTER_MS = 250;
let lastEndAt = Number.NEGATIVE_INFINITY;

/** Also marks the page, for the style sheet. */
export const markDragStart = () => document.documentElement.toggleAttribute('data-dragging', true);

export function markDragEnd(now = performance.now()) {
  lastEndAt = now;
  document.documentElement.removeAttribute('data-dragging');
}

export const hasJustDragged = (now = performance.now()) => now - lastEndAt < QUIET_AFTER_MS;
