/*
 * Checks the search together with the rule that drops shortcuts this build cannot serve. The
 * helper searches the real catalog in Indonesian and English and returns a flat list of ids. A
 * lock counts as possible unless a test says otherwise.
 */
import assert from 'node:assert/strict';
import { beforeAll, test } from 'vitest';
import { DIALOG_LOADERS } from '../../../boot/lists/dialog-loaders';
import { shortcutCatalog } from '../../../logic/keyboard/shortcut-catalog';
import { loadDictionary, translatorFor } from '../../../texts/dictionaries';
import { findShortcuts } from './offered-shortcuts';

beforeAll(() => loadDictionary('en'));

const find = (query: string, platform: 'darwin' | 'linux' = 'linux', canLock = true) =>
  findShortcuts(shortcutCatalog(platform, 'CommandOrControl+Shift+Space'), query, {
    translators: [translatorFor('id'), translatorFor('en')],
    canLock,
  }).flatMap(({ items }) => items.map(({ id }) => id));

test('a shortcut is found by its name in either language, or by a key', () => {
  assert.deepEqual(find(' Unduh'), ['downloads']);
  assert.deepEqual(find('sidebar'), ['sidebar']);
  assert.deepEqual(find('next'), ['nextService', 'findNext']);
  assert.deepEqual(find('f3'), ['findNext', 'findPrev']);
  assert.deepEqual(find('ctrl', 'darwin'), ['nextService', 'prevService']);
  assert.deepEqual(find('tidak ada'), []);
});

test('a shortcut that would do nothing in this build is left out', () => {
  const tasks = DIALOG_LOADERS.tasks;
  // DIALOG_LOADERS is a shared object, so removing the entry changes what findShortcuts sees on
  // its next call.
  delete DIALOG_LOADERS.tasks;
  // An empty search fits every label, so the result is simply everything on offer.
  assert.ok(!find('').includes('tasks'));
  DIALOG_LOADERS.tasks = async () => () => null;
  assert.ok(find('').includes('tasks'));
  if (!tasks) delete DIALOG_LOADERS.tasks;
  // The lock shortcut depends on canLock and not on a dialog loader.
  assert.deepEqual(find('kunci', 'linux', false), []);
});
