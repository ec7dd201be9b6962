// Where the splash stands: in the middle of the place that the main window will take.
import type { Displays, Rectangle } from '../../../../host/api';
import { centerIn, containsPoint, findLargestOverlap, fitBounds } from '../placement';
import { readWorkAreas } from '../placement-keeper';
import { readWindowPlacement } from '../window-state';
import { SPLASH_SIZE } from './splash-page';

export type SplashPlacementFacts = {
  /** Where the main window will open. */
  main: Rectangle;
  /**
   * If so, the splash is centred in the work area, since `main` then does not describe the place
   * the window fills.
   */
  willBeMaximized: boolean;
  workAreas: { all: readonly Rectangle[]; primary: Rectangle };
};

export function splashBounds({ main, willBeMaximized, workAreas }: SplashPlacementFacts): Rectangle {
  const area = areaFor(main, workAreas.all) ?? workAreas.primary;
  const { x, y } = centerIn(SPLASH_SIZE, willBeMaximized ? area : main);
  // Keeps the splash inside the area: with an area from 0 to 1920, an x of 1700 becomes 1920 − 480
  // = 1440. The outer `Math.max` wins if the area is smaller than the splash, so its top left
  // corner stays visible.
  return {
    x: Math.max(area.x, Math.min(x, area.x + area.width - SPLASH_SIZE.width)),
    y: Math.max(area.y, Math.min(y, area.y + area.height - SPLASH_SIZE.height)),
    ...SPLASH_SIZE,
  };
}

function areaFor(window: Rectangle, areas: readonly Rectangle[]): Rectangle | null {
  const center = { x: window.x + window.width / 2, y: window.y + window.height / 2 };
  // A window across two displays belongs to the one that holds its centre. If no area does, the
  // largest overlap decides, and null leaves the choice to the caller.
  return areas.find((area) => containsPoint(area, center)) ?? findLargestOverlap(window, areas);
}

/**
 * Failures step down: first the saved placement, then the display nearest the pointer, then the
 * origin. So starting up gets a rectangle in any case.
 */
export function placeSplash(statePath: string, displays: Displays): Rectangle {
  try {
    const workAreas = readWorkAreas(displays);
    const { bounds, maximized } = readWindowPlacement(statePath);
    const main = fitBounds(bounds, workAreas.all, workAreas.primary);
    return splashBounds({ main, willBeMaximized: maximized, workAreas });
  } catch {
    try {
      return centerIn(SPLASH_SIZE, displays.nearest(displays.pointerPosition()).workArea);
    } catch {
      return { x: 0, y: 0, ...SPLASH_SIZE };
    }
  }
}
