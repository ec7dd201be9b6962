import assert from 'node:assert/strict';
import { test } from 'vitest';
import { type Box, resolveInfoTipPlace, resolveInfoTipWidth } from './info-tip-placement';

const page: Box = { left: 0, top: 0, right: 800, bottom: 600 };
const buttonAt = (left: number, top: number): Box => ({ left, top, right: left + 20, bottom: top + 20 });
const bubble = { width: 300, height: 80 };

test('goes where there is room', () => {
  const cases: Array<[string, Box, Box, { side: string; left: number; top: number }]> = [
    ['below', buttonAt(100, 100), page, { side: 'bottom', left: 96, top: 126 }],
    ['above at the lower edge', buttonAt(100, 560), page, { side: 'top', left: 96, top: 474 }],
    ['pushed in from the right edge', buttonAt(780, 100), page, { side: 'bottom', left: 488, top: 126 }],
    ['below where neither fits', buttonAt(10, 50), { ...page, bottom: 130 }, { side: 'bottom', left: 12, top: 76 }],
  ];
  for (const [name, button, bounds, expected] of cases) {
    assert.deepEqual(resolveInfoTipPlace(button, bubble, bounds), expected, name);
  }
});

test('is never wider than a dialog, nor too narrow to read', () => {
  const widths = [800, 300, 100].map((right) => resolveInfoTipWidth({ ...page, right }));
  assert.deepEqual(widths, [320, 276, 160]);
});
