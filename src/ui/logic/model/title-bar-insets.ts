// What the window's own buttons leave of the title bar.
import type { Platform } from '../../../shared/app/app-info';

const MIN_INSET = 12;

/** `freeArea` is what the buttons leave over, where the browser can tell. */
export function titleBarInsets(
  platform: Platform,
  windowWidth: number,
  freeArea: Pick<DOMRectReadOnly, 'x' | 'width'> | null,
): { left: number; right: number } {
  if (freeArea && freeArea.width > 0) {
    return {
      left: Math.max(MIN_INSET, Math.round(freeArea.x)),
      right: Math.max(MIN_INSET, Math.round(windowWidth - freeArea.x - freeArea.width)),
    };
  }
  return platform === 'darwin' ? { left: 80, right: MIN_INSET } : { left: MIN_INSET, right: 140 };
}
