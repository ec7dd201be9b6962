// When the window is small enough that parts of it must make room.
import { useSyncExternalStore } from 'react';
import { useAppStore } from '../../state/store/app-store';
import { titleBarInsets } from '../model/title-bar-insets';

const NARROW_WINDOW_WIDTH = 820;
const SHORT_WINDOW_HEIGHT = 560;

export function onResize(listener: () => void) {
  window.addEventListener('resize', listener);
  return () => window.removeEventListener('resize', listener);
}

export const useWindowBelow = (width: number) => useSyncExternalStore(onResize, () => window.innerWidth < width);
export const useNarrowWindow = () => useWindowBelow(NARROW_WINDOW_WIDTH);
export const useShortWindow = () => useSyncExternalStore(onResize, () => window.innerHeight < SHORT_WINDOW_HEIGHT);

/** Where the system draws the window's own buttons into the page, the browser tells what they leave over. */
type ControlsOverlay = EventTarget & { visible: boolean; getTitlebarAreaRect(): DOMRect };
const controlsOverlay = () => (navigator as { windowControlsOverlay?: ControlsOverlay }).windowControlsOverlay;

function onControlsChange(listener: () => void) {
  const overlay = controlsOverlay();
  const endResize = onResize(listener);
  overlay?.addEventListener('geometrychange', listener);
  return () => {
    endResize();
    overlay?.removeEventListener('geometrychange', listener);
  };
}

/** How much of the title bar to keep free on each side, in pixels. */
export function useTitleBarInsets(): { left: number; right: number } {
  const platform = useAppStore((state) => state.appInfo.platform);
  const read = () => {
    const overlay = controlsOverlay();
    const { left, right } = titleBarInsets(
      platform,
      window.innerWidth,
      overlay?.visible ? overlay.getTitlebarAreaRect() : null,
    );
    return `${left} ${right}`; // one value, so that equal answers draw nothing again
  };
  const [left = 0, right = 0] = useSyncExternalStore(onControlsChange, read).split(' ').map(Number);
  return { left, right };
}
