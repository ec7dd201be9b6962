/*
 * Covers reading back a stored look, the choice between the user's and the system's wish on
 * motion, and the sidebar's measures when labels are shown.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { isReducedMotion, parseAppearance } from './appearance';
import { sidebarMetrics } from './sidebar-metrics';

test('a remembered look counts only as a whole', () => {
  const look = { accent: 'rose', density: 'compact', reduceMotion: 'on' };
  assert.deepEqual(parseAppearance(JSON.stringify(look)), look);
  // Strings and null go in as the stored text itself; each object spoils one field of a valid
  // look. "toString" is a name that every plain object inherits, so a careless lookup would accept
  // it.
  const broken = [
    null,
    '{',
    'null',
    '[]',
    ...['accent', 'density', 'reduceMotion'].map((key) => ({ [key]: 'toString' })),
  ];
  for (const part of broken) {
    const text = typeof part === 'object' && part !== null ? JSON.stringify({ ...look, ...part }) : part;
    assert.equal(parseAppearance(text), null, String(text));
  }
});

test("the user's word on motion goes before the system's", () => {
  const asked = (['on', 'off', 'system'] as const).map((setting) => [
    isReducedMotion(setting, false),
    isReducedMotion(setting, true),
  ]);
  // Each pair holds the answer for a system without and with reduced motion; only "system" lets
  // the two differ.
  assert.deepEqual(asked, [
    [true, true],
    [false, false],
    [false, true],
  ]);
});

test('the sidebar gives labels room', () => {
  const { width, item, gap, radius, glyph, labelWidth } = sidebarMetrics({
    compact: true,
    density: 'compact',
    labels: true,
  });
  assert.deepEqual([width, item, gap, radius, glyph, labelWidth], [68, 34, 4, 11, 19, 58]);
});
