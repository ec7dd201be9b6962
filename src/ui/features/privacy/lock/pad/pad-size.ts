// How large a pad is drawn in the room that it has.
import { type RefObject, useLayoutEffect, useState } from 'react';
import type { SurfaceLayer } from './surface-options';

/** In pixels. "XS" puts the keypad beside the texts. */
export const PAD_SIZES = {
  L: { head: 56, keyHeight: 56, keyWidth: 76, digit: 22, gap: 12, isCompact: false },
  M: { head: 44, keyHeight: 50, keyWidth: 68, digit: 20, gap: 10, isCompact: false },
  S: { head: 36, keyHeight: 46, keyWidth: 64, digit: 18, gap: 8, isCompact: true },
  XS: { head: 32, keyHeight: 44, keyWidth: 60, digit: 17, gap: 8, isCompact: true },
  XSN: { head: 32, keyHeight: 44, keyWidth: 60, digit: 17, gap: 8, isCompact: true },
} as const;
export type LockPadSize = keyof typeof PAD_SIZES;

/**
 * A dialog is S whatever its room, and only a full screen can be L. In another layer 700 pixels of
 * height give M and 450 give S. At 400 the width decides: 600 gives XS, 500 gives XSN.
 */
export function padSizeFor(layer: SurfaceLayer, height: number, width: number): LockPadSize {
  if (layer === 'dialog') return 'S';
  if (layer === 'fullscreen' && height >= 640) return 'L';
  if (height >= 520) return 'M';
  if (height >= 430) return 'S';
  return width >= 560 ? 'XS' : 'XSN';
}

/** A guess for the first frame: the window without its bars. */
const padSizeFromWindow = (layer: SurfaceLayer) =>
  layer === 'fullscreen'
    ? padSizeFor(layer, window.innerHeight - 41, window.innerWidth)
    : padSizeFor(layer, window.innerHeight - 85, window.innerWidth - 280);

/**
 * Starts from the guess and then follows the measured size of the root element.
 */
export function usePadSize(root: RefObject<HTMLElement | null>, layer: SurfaceLayer): LockPadSize {
  const [size, setSize] = useState(() => padSizeFromWindow(layer));
  useLayoutEffect(() => {
    // A dialog has a fixed size, so there is nothing to observe.
    if (layer === 'dialog' || !root.current) return;
    const observer = new ResizeObserver(([entry]) => {
      const { height, width } = entry!.contentRect;
      // A hidden element measures 0. Skipping that keeps the last size, where the rule above would
      // otherwise fall to the smallest.
      if (height > 0) setSize(padSizeFor(layer, height, width));
    });
    observer.observe(root.current);
    return () => observer.disconnect();
  }, [root, layer]);
  return size;
}
