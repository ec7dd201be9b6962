// The displays and the pointer, as the shell page last told them.
import type { Display, Displays, Point, Rectangle } from '../api';
import { createEventSource } from '../events';
import type { DisplayFact } from '../in-page/system-facts';

/** Until the browser has told: a common screen, so that a window can be placed. */
const UNKNOWN: Display = Object.freeze({
  id: 'unknown',
  label: '',
  size: Object.freeze({ width: 1280, height: 800 }),
  workArea: Object.freeze({ x: 0, y: 0, width: 1280, height: 800 }),
  scale: 1,
  isPrimary: true,
});

export function createDisplays({ onError }: { onError: (error: unknown) => void }) {
  const changed = createEventSource(onError);
  let all: readonly Display[] = [UNKNOWN];
  let pointer: Point | null = null;

  const displays: Displays = Object.freeze({
    all: () => all,
    matching: (rectangle: Rectangle) => findMatching(all, rectangle),
    nearest: (point: Point) => findNearest(all, point),
    pointerPosition: () => pointer ?? centreOf((all.find(({ isPrimary }) => isPrimary) ?? all[0]!).workArea),
    onChanged: changed.listen,
  });

  return Object.freeze({
    displays,
    update(facts: readonly DisplayFact[]) {
      const next = Object.freeze(nameDisplays(facts));
      if (next.length === 0 || JSON.stringify(next) === JSON.stringify(all)) return;
      all = next;
      changed.emit();
    },
    notePointer(point: Point) {
      pointer = Object.freeze({ x: point.x, y: point.y });
    },
  });
}

/** Displays have no lasting number here: the label tells them apart, and a count where two are of one model. */
function nameDisplays(facts: readonly DisplayFact[]): Display[] {
  const seen = new Map<string, number>();
  return facts.map(({ label, width, height, workArea, scale, isPrimary }) => {
    const count = (seen.get(label) ?? 0) + 1;
    seen.set(label, count);
    const id = `${label || 'display'}${count > 1 ? ` ${count}` : ''}`;
    return Object.freeze({ id, label, size: { width, height }, workArea, scale, isPrimary });
  });
}

const centreOf = ({ x, y, width, height }: Rectangle): Point => ({
  x: Math.round(x + width / 2),
  y: Math.round(y + height / 2),
});

/** The display with most of the rectangle on it; one that is on none belongs to the nearest. */
export function findMatching(displays: readonly Display[], rectangle: Rectangle): Display {
  const overlap = ({ workArea }: Display) => {
    const width =
      Math.min(workArea.x + workArea.width, rectangle.x + rectangle.width) - Math.max(workArea.x, rectangle.x);
    const height =
      Math.min(workArea.y + workArea.height, rectangle.y + rectangle.height) - Math.max(workArea.y, rectangle.y);
    return Math.max(0, width) * Math.max(0, height);
  };
  const best = displays.reduce((one, other) => (overlap(other) > overlap(one) ? other : one));
  return overlap(best) > 0 ? best : findNearest(displays, centreOf(rectangle));
}

export function findNearest(displays: readonly Display[], point: Point): Display {
  const distance = ({ workArea: { x, y, width, height } }: Display) =>
    Math.hypot(
      Math.max(x - point.x, 0, point.x - (x + width - 1)), //
      Math.max(y - point.y, 0, point.y - (y + height - 1)),
    );
  return displays.reduce((one, other) => (distance(other) < distance(one) ? other : one));
}
