// What the window's own buttons leave of the title bar.
import type { Platform } from '../../../shared/app/app-info';

const MIN_INSET = 12;
const BAR_HEIGHT = 40; // as in the style sheet

/** `freeArea` is what the buttons leave over, where the browser can tell. */
export function titleBarInsets(
  platform: Platform,
  windowWidth: number,
  freeArea: Pick<DOMRectReadOnly, 'x' | 'width' | 'height'> | null,
): { left: number; right: number; bottom: number } {
  if (freeArea && freeArea.width > 0) {
    return {
      left: Math.max(MIN_INSET, Math.round(freeArea.x)),
      right: Math.max(MIN_INSET, Math.round(windowWidth - freeArea.x - freeArea.width)),
      bottom: Math.max(0, Math.round(BAR_HEIGHT - freeArea.height)), // buttons that are lower sit at the top
    };
  }
  return platform === 'darwin' ? { left: 80, right: MIN_INSET, bottom: 0 } : { left: MIN_INSET, right: 140, bottom: 0 };
}
