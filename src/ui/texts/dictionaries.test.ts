import assert from 'node:assert/strict';
import { test } from 'vitest';
import { en as chatEn } from './chat/en/dictionary';
import { id as chatId } from './chat/id/dictionary';
import { dictionaryOf, isDictionaryLoaded, loadDictionary, onDictionaryLoaded, translatorFor } from './dictionaries';
import { en } from './en/dictionary';
import { id } from './id/dictionary';
import { retranslateToast } from './retranslate';
import { isPluralEntry } from './translator';

/** Every text with its key; the forms of a plural entry count as one text. */
function textsOf(tree: object, path = ''): Array<[key: string, texts: string[]]> {
  return Object.entries(tree).flatMap(([name, value]) => {
    const key = `${path}${name}`;
    if (typeof value === 'string') return [[key, [value]]];
    if (isPluralEntry(value)) return [[key, [value.one, value.other]]];
    return textsOf(value, `${key}.`);
  });
}
const placeholdersOf = (texts: string[]) => [...new Set(texts.join().match(/\{\w+\}/g) ?? [])].sort();
const shapeOf = (tree: object) =>
  Object.fromEntries(textsOf(tree).map(([key, texts]) => [key, [texts.length, ...placeholdersOf(texts)]]));

// First, while English has not been loaded in this file.
test('English arrives once for all who ask, and Indonesian stands in until then', async () => {
  assert.equal(translatorFor('en').t('common.cancel'), 'Batal');
  assert.equal(translatorFor('en').lang, 'id');

  const arrived: string[] = [];
  onDictionaryLoaded((lang) => arrived.push(lang));
  assert.deepEqual(await Promise.all([loadDictionary('en'), loadDictionary('en')]), [true, true]);
  assert.deepEqual(arrived, ['en']);
  assert.ok(isDictionaryLoaded('en'));
  assert.equal(translatorFor('en').t('common.cancel'), 'Cancel');
  assert.equal(dictionaryOf('en'), en);
});

test('both languages have the same texts with the same placeholders', () => {
  assert.deepEqual(shapeOf(en), shapeOf(id));
  assert.deepEqual(shapeOf(chatEn), shapeOf(chatId));
});

test('no text is empty, has blanks around it or ends in three dots', () => {
  const goesOn = (key: string) => /^onboard\.point\d\.title$/.test(key); // its body follows on the same line
  const faulty = [id, en, chatId, chatEn]
    .flatMap((dictionary) => textsOf(dictionary))
    .filter(([key, texts]) =>
      texts.some(
        (text) => text === '' || text !== (goesOn(key) ? `${text.trim()} ` : text.trim()) || text.includes('...'),
      ),
    );
  assert.deepEqual(faulty, []);
});

test('a toast on screen follows a switch of the language', async () => {
  await loadDictionary('en');
  assert.equal(retranslateToast('Pengaturan gagal disimpan', 'id', 'en'), 'Couldn’t save settings');
  assert.equal(retranslateToast('WhatsApp dipindahkan ke Kerja', 'id', 'en'), 'WhatsApp moved to Kerja');
  assert.equal(retranslateToast('1.234 layanan dikunci', 'id', 'en'), '1,234 services locked');
  assert.equal(retranslateToast('1 layanan dikunci', 'id', 'en'), '1 service locked');
  assert.equal(retranslateToast('Pesan dari inti', 'id', 'en'), 'Pesan dari inti');
});
