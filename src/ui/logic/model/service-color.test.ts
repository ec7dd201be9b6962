/*
 * Checks which of three brand colours survive on each theme, with catalog entries that differ only
 * in id and colour.
 */
import { expect, test } from 'vitest';
import { CATALOG } from '../../../testing/played-core/scenes';
import { serviceColor } from './service-color';

test('a ring has the brand’s own colour wherever it can be seen', () => {
  const colors = { green: '#25d366', black: '#000000', yellow: '#fffc00' };
  const catalog = Object.entries(colors).map(([id, color]) => ({ ...CATALOG[0]!, id, color }));
  const keptOn = (theme: 'light' | 'dark') =>
    catalog.filter(({ id, color }) => serviceColor(catalog, id, theme) === color);
  // Black falls short of the 1.5 contrast on the dark surface, and yellow on the white one.
  expect([keptOn('light'), keptOn('dark')].map((kept) => kept.map(({ id }) => id))).toEqual([
    ['green', 'black'],
    ['green', 'yellow'],
  ]);
});
