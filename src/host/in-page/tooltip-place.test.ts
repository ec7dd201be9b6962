import assert from 'node:assert/strict';
import { test } from 'vitest';
import { resolveTooltipPlace, type TooltipWish } from './tooltip-place';

const tooltip = { width: 100, height: 30 };
const window = { width: 800, height: 600 };

const cases: Array<[string, [x: number, y: number], Partial<TooltipWish>, [left: number, top: number]]> = [
  ['above', [300, 300], {}, [270, 262]],
  ['below, since there is no room above', [300, 4], {}, [270, 52]],
  ['at the right', [10, 300], { side: 'right' }, [58, 305]],
  ['at the left, since there is no room at the right', [740, 300], { side: 'right' }, [632, 305]],
  ['within the window', [770, 300], { side: 'bottom' }, [692, 348]],
  ['from the control’s right end', [300, 300], { side: 'bottom', align: 'end' }, [240, 348]],
];
for (const [name, [x, y], more, [left, top]] of cases) {
  test(name, () => {
    const wish: TooltipWish = {
      control: { x, y, width: 40, height: 40 },
      side: 'top',
      align: 'center',
      gap: 8,
      ...more,
    };
    assert.deepEqual(resolveTooltipPlace(wish, tooltip, window), { left, top });
  });
}
