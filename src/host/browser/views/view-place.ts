// Where a view stands in the window, how it looks there, and whether it draws.
import type { Rectangle, View } from '../../api';
import type { ViewPlace } from '../../in-page/shell-views';

/** Where a window shows a view. */
export type Stage = Pick<ViewPlace, 'layer' | 'corner'> & {
  isShown: boolean;
  offset?: { x: number; y: number };
  isPainting?: boolean;
};
export type ViewPlaceDeps = {
  background?: string;
  tell: (place: ViewPlace) => void;
  /** Somebody needs it to draw at the full rate, also while the window is minimized. */
  onWorkedIn: (isWorkedIn: boolean) => void;
};

const FULLSCREEN_LAYER = 900_000;

export function createViewPlace({ background: firstBackground = 'transparent', tell, onWorkedIn }: ViewPlaceDeps) {
  const holds = new Set<{ restsWhenMinimized: boolean }>();
  let bounds: Rectangle = { x: 0, y: 0, width: 800, height: 600 };
  let isVisible = false;
  let background = firstBackground;
  let stage: Stage | null = null; // null: in no window
  let isFullscreen = false;
  let isHung = false;
  let told: string | null = null; // null: it has no element that could be told

  const isWorkedIn = () => [...holds].some(({ restsWhenMinimized }) => !restsWhenMinimized);

  function resolve(): ViewPlace {
    const isShown = isVisible && stage?.isShown;
    const isPainting = holds.size > 0 || (isVisible && stage?.isPainting === true);
    const { x, y, width, height } = bounds;
    const { x: left, y: top } = stage?.offset ?? { x: 0, y: 0 };
    return {
      x: x + left,
      y: y + top,
      width,
      height,
      background,
      corner: stage?.corner,
      layer: isFullscreen && isShown ? FULLSCREEN_LAYER : (stage?.layer ?? 0),
      look: isShown ? 'shown' : isWorkedIn() ? 'working' : isPainting ? 'painting' : 'hidden',
      isDeaf: isHung,
    };
  }

  function update() {
    const place = resolve();
    const text = JSON.stringify(place);
    if (told === null || told === text) return;
    told = text;
    tell(place);
  }

  function updateHolds() {
    update();
    onWorkedIn(isWorkedIn());
  }

  return Object.freeze({
    get bounds() {
      return bounds;
    },
    get isVisible() {
      return isVisible;
    },
    isShown: () => resolve().look === 'shown',
    /** For an element that comes into the page now, and is told from then on. */
    begin(): ViewPlace {
      const place = resolve();
      told = JSON.stringify(place);
      return place;
    },
    end() {
      told = null;
    },
    setBounds({ x, y, width, height }: Rectangle) {
      bounds = Object.freeze({ x, y, width, height });
      update();
    },
    setVisible(on: boolean) {
      isVisible = on;
      update();
    },
    setBackground(colour: string) {
      background = colour;
      update();
    },
    setStage(next: Stage | null) {
      stage = next;
      update();
    },
    setFullscreen(on: boolean) {
      isFullscreen = on;
      update();
    },
    setHung(on: boolean) {
      isHung = on;
      update();
    },
    holdRealSize: (({ restsWhenMinimized = false } = {}) => {
      const hold = { restsWhenMinimized };
      holds.add(hold);
      updateHolds();
      return () => void (holds.delete(hold) && updateHolds());
    }) satisfies View['holdRealSize'],
  });
}
