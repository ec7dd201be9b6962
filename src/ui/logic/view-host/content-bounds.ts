// Tells the core where the page of a service goes: exactly over the content area.
import { useEffect } from 'react';
import { attempt } from '../../../shared/base/attempt';
import { getBridge, hasBridge } from '../../state/bridge/bridge';

export type ContentBounds = { x: number; y: number; width: number; height: number };
type Edges = Pick<DOMRect, 'left' | 'top' | 'right' | 'bottom'>;

const MARGINS_KEY = 'hv.content.margins';

/** Whole pixels; both edges are rounded, so that neighbours never gape or overlap. */
export function resolveContentBounds({ left, top, right, bottom }: Edges): ContentBounds {
  const x = Math.round(left);
  const y = Math.round(top);
  return { x, y, width: Math.max(0, Math.round(right) - x), height: Math.max(0, Math.round(bottom) - y) };
}

const isSame = (a: ContentBounds | null, b: ContentBounds) =>
  a !== null && a.x === b.x && a.y === b.y && a.width === b.width && a.height === b.height;

let lastSent: ContentBounds | null = null;

function send(bounds: ContentBounds, isForced: boolean) {
  if (!isForced && isSame(lastSent, bounds)) return;
  lastSent = bounds;
  try {
    if (hasBridge()) getBridge().send('view:bounds', bounds);
  } catch (error) {
    console.error('[bounds] gagal mengirim', error);
  }
}

function sendPlaceOf(element: HTMLElement, isForced: boolean) {
  const { left, top, right, bottom } = element.getBoundingClientRect();
  send(resolveContentBounds({ left, top, right, bottom }), isForced);
  if (right === left || bottom === top) return;
  const margins = JSON.stringify({ left, top, right: innerWidth - right, bottom: innerHeight - bottom });
  attempt(
    () => margins === localStorage.getItem(MARGINS_KEY) || localStorage.setItem(MARGINS_KEY, margins),
    () => {}, // a service that loads behind the next lock is then laid out twice
  );
}

function sendExpected() {
  const margins = attempt(
    (): Edges | null => JSON.parse(localStorage.getItem(MARGINS_KEY) ?? 'null'),
    () => null,
  );
  if (!margins) return;
  const { left, top, right, bottom } = margins;
  send(resolveContentBounds({ left, top, right: innerWidth - right, bottom: innerHeight - bottom }), false);
}

/** A lock leaves no content area. Services that load behind it get the room that they will have after it. */
export function useBoundsBehindLock(isLocked: boolean) {
  useEffect(() => {
    if (!isLocked) return;
    sendExpected();
    window.addEventListener('resize', sendExpected);
    return () => window.removeEventListener('resize', sendExpected);
  }, [isLocked]);
}

export function useContentBounds(element: HTMLElement | null, activeId: string | null) {
  useEffect(() => {
    if (!element) return;
    let frame = 0;
    function measureSoon() {
      frame ||= requestAnimationFrame(() => {
        frame = 0;
        if (element) sendPlaceOf(element, false);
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
    if (element) sendPlaceOf(element, true);
  }, [element, activeId]);
}
