// Keeps the main window on the displays while they come and go, and writes down where it stands. A window that the
// user sees is never moved: the desktop has already put it somewhere. XFCE leaves some where no display is any more:
// those come back once somebody asks for them, or at once where they were maximized until then.
import type { Display, Displays, Rectangle, Size, Window } from '../../../host/api';
import type { Logger } from '../../base/logging/log';
import type { CancelTimer, Timers } from '../../base/timing/timers';
import { effectiveMinSize, findLargestOverlap, fitBounds, refitBounds, titleBarVisible } from './placement';
import type { WindowStateFile } from './window-state';

const SAVE_DELAY_MS = 400;

export function readWorkAreas(displays: Pick<Displays, 'all' | 'nearest'>) {
  const all = displays.all();
  const primary = all.find(({ isPrimary }) => isPrimary) ?? displays.nearest({ x: 0, y: 0 });
  return { all: all.map(({ workArea }) => workArea), primary: primary.workArea };
}

export function resolveOpening(
  stored: Rectangle | null,
  displays: Pick<Displays, 'all' | 'nearest'>,
): { bounds: Rectangle; minimumSize: Size } {
  const workAreas = readWorkAreas(displays);
  const bounds = fitBounds(stored, workAreas.all, workAreas.primary);
  return { bounds, minimumSize: effectiveMinSize(findLargestOverlap(bounds, workAreas.all) ?? workAreas.primary) };
}

export type PlacementKeeperDeps = {
  window: Window;
  displays: Displays;
  state: Pick<WindowStateFile, 'update'>;
  /** The window will be maximized as soon as it is shown. */
  willBeMaximized: () => boolean;
  timers: Timers;
  log: Logger;
};

export function createPlacementKeeper({ window, displays, state, timers, log, ...deps }: PlacementKeeperDeps) {
  let haveDisplaysChanged = false;
  let displayOfMinimumSize = '';
  let cancelSave: CancelTimer | null = null;

  function save() {
    cancelSave?.();
    cancelSave = null;
    if (window.isDestroyed) return;
    const { x, y, width, height } = window.normalBounds;
    const bounds = { x: Math.round(x), y: Math.round(y), width: Math.round(width), height: Math.round(height) };
    try {
      state.update({ bounds, maximized: window.isMaximized || deps.willBeMaximized() });
    } catch (err) {
      log.warn('status jendela tidak valid, tidak disimpan', { err });
    }
  }

  function saveSoon() {
    cancelSave?.();
    cancelSave = timers.after(SAVE_DELAY_MS, save);
  }

  function applyMinimumSize({ isForced }: { isForced: boolean }) {
    let display: Display;
    try {
      display = displays.matching(window.bounds);
    } catch {
      return;
    }
    const { width, height } = display.workArea;
    const key = `${display.id} ${width} ${height}`;
    if (!isForced && key === displayOfMinimumSize) return;
    displayOfMinimumSize = key;
    const size = effectiveMinSize(display.workArea);
    if (size.width === window.minimumSize.width && size.height === window.minimumSize.height) return;
    window.setMinimumSize(size);
    log.debug('ukuran minimum jendela disesuaikan', size);
  }

  function moveInReach(): boolean {
    const workAreas = readWorkAreas(displays);
    const bounds = refitBounds(window.normalBounds, workAreas.all, workAreas.primary);
    if (bounds) window.setBounds(bounds);
    return bounds !== null;
  }

  /** Brings a window that nobody can see back to a display that is still there. */
  function bringInSight() {
    if (window.isDestroyed || window.isMaximized || window.isFullscreen || window.isMinimized) return;
    try {
      const mayRefit = haveDisplaysChanged && !window.isVisible;
      if (mayRefit || !titleBarVisible(window.bounds, readWorkAreas(displays).all)) {
        haveDisplaysChanged = false;
        if (moveInReach()) log.info('jendela dipindah ke layar yang ada sebelum ditampilkan');
      }
      applyMinimumSize({ isForced: true });
    } catch (err) {
      log.debug('letak jendela tidak bisa diperiksa', { err });
    }
  }

  const followDisplays = () => {
    if (window.isDestroyed) return;
    applyMinimumSize({ isForced: true });
    if (window.isVisible) return;
    haveDisplaysChanged = true;
    if (!window.isMaximized && !window.isFullscreen) moveInReach();
  };

  const stopFollowing = displays.onChanged(() => {
    try {
      followDisplays();
    } catch (err) {
      log.debug('perubahan layar diabaikan', { err });
    }
  });
  window.onResized(saveSoon);
  window.onMoved(() => {
    saveSoon();
    applyMinimumSize({ isForced: false });
  });
  window.onMaximized(save);
  window.onUnmaximized(() => {
    save();
    timers.after(SAVE_DELAY_MS, bringInSight); // by then the desktop has put it somewhere
  });
  window.onClosed(() => {
    stopFollowing();
    cancelSave?.();
  });
  applyMinimumSize({ isForced: true });

  return Object.freeze({ save, bringInSight });
}
