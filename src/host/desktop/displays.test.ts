import { expect, test } from 'vitest';
import type { DisplayFact } from '../in-page/system-facts';
import { createDisplays } from './displays';

const display = (left: number, width: number, isPrimary = false): DisplayFact => ({
  label: 'Model X',
  left,
  top: 0,
  width,
  height: 1000,
  workArea: { x: left, y: 30, width, height: 970 },
  scale: 1,
  isPrimary,
});

function setup() {
  const parts = createDisplays({ onError: () => {} });
  parts.update([display(-1920, 1920), display(0, 2560, true)]);
  return parts;
}

test('finds the display of a window or point, also of those beside all displays', () => {
  const { displays } = setup();
  const [left, main] = displays.all();
  expect(left!.id).not.toBe(main!.id);
  expect(displays.matching({ x: -300, y: 100, width: 500, height: 400 })).toBe(left);
  expect(displays.matching({ x: -100, y: 100, width: 500, height: 400 })).toBe(main);
  expect(displays.matching({ x: 9000, y: 9000, width: 10, height: 10 })).toBe(main);
  expect(displays.nearest({ x: -5000, y: 0 })).toBe(left);
  expect(displays.pointerPosition()).toEqual({ x: 1280, y: 515 });
});

test('tells of a change once, after the list shows it', () => {
  const { displays, update } = setup();
  const counts: number[] = [];
  displays.onChanged(() => counts.push(displays.all().length));
  update([display(0, 2560, true)]);
  update([display(0, 2560, true)]);
  update([]); // between two modes there may be none for a moment
  expect(counts).toEqual([1]);
});
