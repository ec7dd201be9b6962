// Tells the core where the page of a service goes: exactly over the content area.
import { useEffect } from 'react';
import { getBridge, hasBridge } from '../../state/bridge/bridge';

export type ContentBounds = { x: number; y: number; width: number; height: number };

/** Whole pixels; both edges are rounded, so that neighbours never gape or overlap. */
export function resolveContentBounds({ left, top, right, bottom }: Omit<DOMRect, 'toJSON'>): ContentBounds {
  const x = Math.round(left);
  const y = Math.round(top);
  return { x, y, width: Math.max(0, Math.round(right) - x), height: Math.max(0, Math.round(bottom) - y) };
}

const isSame = (a: ContentBounds | null, b: ContentBounds) =>
  a !== null && a.x === b.x && a.y === b.y && a.width === b.width && a.height === b.height;

let lastSent: ContentBounds | null = null;

function send(element: HTMLElement, isForced: boolean) {
  const bounds = resolveContentBounds(element.getBoundingClientRect());
  if (!isForced && isSame(lastSent, bounds)) return;
  lastSent = bounds;
  try {
    if (hasBridge()) getBridge().send('view:bounds', bounds);
  } catch (error) {
    console.error('[bounds] gagal mengirim', error);
  }
}

export function useContentBounds(element: HTMLElement | null, activeId: string | null) {
  useEffect(() => {
    if (!element) return;
    let frame = 0;
    function measureSoon() {
      frame ||= requestAnimationFrame(() => {
        frame = 0;
        if (element) send(element, false);
      });
    }
    const resized = new ResizeObserver(measureSoon);
    // The sidebar can move the content area without changing its size.
    const sidebar = document.querySelector('[data-testid="sidebar"]');
    for (const watched of [element, document.documentElement, sidebar]) if (watched) resized.observe(watched);
    window.addEventListener('resize', measureSoon);
    return () => {
      cancelAnimationFrame(frame);
      resized.disconnect();
      window.removeEventListener('resize', measureSoon);
    };
  }, [element]);

  // Another service gets the bounds even when they are the same.
  useEffect(() => {
    if (element) send(element, true);
  }, [element, activeId]);
}
