/*
 * Runs searches over the real shortcut catalog and compares the ids found, in catalog order. The
 * helper flattens the sections, so their grouping is not checked.
 */
import assert from 'node:assert/strict';
import { beforeAll, test } from 'vitest';
import { shortcutCatalog } from '../../../logic/keyboard/shortcut-catalog';
import { loadDictionary, translatorFor } from '../../../texts/dictionaries';
import { findShortcuts } from './find-shortcuts';

// The English texts have to be loaded before translatorFor('en') is used in a search.
beforeAll(() => loadDictionary('en'));

const find = (query: string, platform: 'darwin' | 'linux' = 'linux') =>
  findShortcuts(shortcutCatalog(platform, 'CommandOrControl+Shift+Space'), query, {
    translators: [translatorFor('id'), translatorFor('en')],
  }).flatMap(({ items }) => items.map(({ id }) => id));

test('a shortcut is found by its name in either language, or by a key', () => {
  assert.deepEqual(find(' Unduh'), ['downloads']);
  assert.deepEqual(find('sidebar'), ['sidebar']);
  assert.deepEqual(find('next'), ['nextService', 'findNext']);
  assert.deepEqual(find('f3'), ['findNext', 'findPrev']);
  // The same word can find different rows on each platform, because key names are searched too.
  assert.deepEqual(find('ctrl', 'darwin'), ['nextService', 'prevService']);
  assert.deepEqual(find('tidak ada'), []);
});
