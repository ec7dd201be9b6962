// Finding a service in the catalog, and moving over the cards.
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { CATALOG } from '../../../testing/played-core/scenes';
import { type CategoryChoice, catalogCategories, searchCatalog } from './catalog-search';
import { type GridMove, resolveGridMove } from './grid-keys';

// Runs the catalog search and the arrow key moves against a sample catalog and a small grid. Each
// search goes through searchCatalog, which drops the custom entry, narrows by category, filters by
// text and then ranks; the key cases call resolveGridMove directly.
test('the search looks at names, descriptions and keywords, and never at the custom entry', () => {
  const idsOf = (category: CategoryChoice, query: string) =>
    searchCatalog(CATALOG, category, query).map(({ id }) => id);
  // Spaces and case around the query do not count.
  assert.deepEqual(idsOf('all', ' TELE '), ['telegram']);
  assert.deepEqual(idsOf('email', 'tele'), []);
  assert.deepEqual(idsOf('email', ''), ['gmail']);
  assert.deepEqual(idsOf('other', ''), []);
  // One less than the catalog: an empty query matches each named entry, and the custom one is left
  // out.
  assert.equal(idsOf('all', '').length, CATALOG.length - 1);
  // 'other' is listed although the search above found no named entry in it.
  assert.deepEqual(catalogCategories(CATALOG), ['all', 'messaging', 'social', 'email', 'work', 'other']);
});

test('who is called so comes before who only speaks of it', () => {
  // The copy matches by its keyword alone and stands first in the input, so the expected order can
  // come only from the ranking.
  const mail = { ...CATALOG.find(({ id }) => id === 'gmail')!, keywords: ['calendar'] };
  const found = searchCatalog([mail, ...CATALOG], 'all', 'calend');
  assert.deepEqual(
    found.map(({ id }) => id),
    ['google-calendar', 'gmail'],
  );
});

test('the arrow keys move over the cards, and up into the search field', () => {
  const card = (index: number): GridMove => ({ focus: 'card', index });
  // With 7 cards in 3 columns, down from 5 aims at 8 and is held at 6, while up from 2 aims at -1
  // and leaves the grid.
  const cases: Array<[key: string, from: number, to: GridMove | null]> = [
    ['ArrowRight', 0, card(1)],
    ['ArrowRight', 6, card(6)],
    ['ArrowLeft', 0, card(0)],
    ['ArrowDown', 1, card(4)],
    ['ArrowDown', 5, card(6)], // nothing lies below it: the last one
    ['ArrowUp', 4, card(1)],
    ['ArrowUp', 2, { focus: 'search' }],
    ['Tab', 2, null],
  ];
  for (const [key, from, to] of cases) assert.deepEqual(resolveGridMove(key, from, 7, 3), to, `${key} ${from}`);
});
