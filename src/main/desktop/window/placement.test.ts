import assert from 'node:assert/strict';
import { test } from 'vitest';
import type { Rectangle } from '../../../host/api';
import { toViewBounds } from '../../services/views/screen/view-bounds';
import { effectiveMinSize, fitBounds, refitBounds, titleBarVisible } from './placement';

const rectangle = (x: number, y: number, width: number, height: number): Rectangle => ({ x, y, width, height });
const left = rectangle(0, 0, 1920, 1040);
const right = rectangle(1920, 0, 1920, 1040);
const lowRight = rectangle(1920, 0, 1280, 680);

const minimumSizes: Array<[area: [number, number], size: [number, number]]> = [
  [
    [1024, 600],
    [720, 540],
  ],
  [
    [600, 400],
    [600, 400],
  ],
  [
    [150, 150],
    [200, 200],
  ],
  [
    [Number.NaN, 400],
    [720, 400],
  ],
];
for (const [[width, height], size] of minimumSizes) {
  test(`a work area of ${width} × ${height} allows ${size.join(' × ')}`, () => {
    assert.deepEqual(Object.values(effectiveMinSize({ width, height })), size);
  });
}

const fits: Array<[name: string, stored: Rectangle | null, areas: Rectangle[], opens: Rectangle]> = [
  ['nothing stored: in the middle of the first display', null, [left, right], rectangle(320, 120, 1280, 800)],
  ['nothing stored, small display', null, [rectangle(10, 20, 1000, 700)], rectangle(10, 20, 1000, 700)],
  ['it fits', rectangle(2000, 50, 900, 700), [left, right], rectangle(2000, 50, 900, 700)],
  ['its display is gone', rectangle(2500, 100, 900, 700), [left], rectangle(1020, 100, 900, 700)],
  ['partly outside', rectangle(-400, 600, 900, 700), [left], rectangle(0, 340, 900, 700)],
  ['larger than the display', rectangle(0, 0, 3000, 2000), [left], left],
  ['smaller than allowed', rectangle(50, 50, 300, 200), [left], rectangle(50, 50, 720, 540)],
  ['across two displays', rectangle(1500, 100, 900, 700), [left, right], rectangle(1500, 100, 900, 700)],
  ['higher than both displays', rectangle(1500, -50, 900, 2000), [left, right], rectangle(1500, 0, 900, 1040)],
  ['only touches the second display', rectangle(1025, 100, 900, 700), [left, right], rectangle(1020, 100, 900, 700)],
  [
    'the corner of the sidebar has no display',
    rectangle(1400, 100, 1800, 900),
    [rectangle(0, 0, 1920, 680), rectangle(1920, 0, 1920, 1040)],
    rectangle(1920, 100, 1800, 900),
  ],
  [
    'across displays of different height, with the sidebar on the higher one',
    rectangle(1400, 100, 1000, 900),
    [left, lowRight],
    rectangle(1400, 100, 1000, 900),
  ],
];
for (const [name, stored, areas, opens] of fits) {
  test(`opens in reach: ${name}`, () => {
    const opened = fitBounds(stored, areas, areas[0]!);
    assert.deepEqual(opened, opens);
    assert.equal(refitBounds(opened, areas, areas[0]!), null, 'the next show must not move it again');
  });
}

test('a title bar is in reach when enough of it is on a display', () => {
  assert.ok(titleBarVisible(rectangle(-600, 10, 300, 500), [left])); // a narrow window will be widened
  assert.ok(!titleBarVisible(rectangle(-690, 10, 720, 500), [left]));
  assert.ok(!titleBarVisible(rectangle(100, -39, 720, 500), [left]));
});

test('places in the page become places in the window', () => {
  const window = { width: 1000, height: 700 };
  assert.deepEqual(toViewBounds(rectangle(0, 40, 800, 600), 1.25, window), rectangle(0, 50, 1000, 650));
  assert.deepEqual(toViewBounds(rectangle(-10, 40, 100, 60), Number.NaN, window), rectangle(0, 40, 90, 60));
  assert.equal(toViewBounds(rectangle(1000, 0, 50, 50), 1, window), null);
});
