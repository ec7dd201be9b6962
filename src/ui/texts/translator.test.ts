import assert from 'node:assert/strict';
import { test } from 'vitest';
import { createTranslator, isPluralEntry } from './translator';
import { resolveLang } from './ui-translator';

const tree = {
  plain: 'Halo {name}',
  number: 'Ada {n}',
  files: { one: '{count} file', other: '{count} files' },
};

test('fills placeholders in the way of the language, and leaves those without a value', () => {
  const english = createTranslator('en', tree);
  const indonesian = createTranslator('id', tree);
  assert.equal(english.t('plain', { name: 'Ani' }), 'Halo Ani');
  assert.equal(english.t('plain', { name: 'علي' }), 'Halo \u200E\u2068علي\u2069'); // turns nothing around
  assert.equal(english.t('plain', {}), 'Halo {name}');
  assert.equal(english.t('number', { n: 1_234 }), 'Ada 1,234');
  assert.equal(indonesian.t('number', { n: 1_234 }), 'Ada 1.234');
});

test('picks the plural form by the rules of the language', () => {
  const english = createTranslator('en', tree);
  const forms = [1, 0, 1.5, 2_000].map((count) => english.tp('files', count, { count: 'no' }));
  assert.deepEqual(forms, ['1 file', '0 files', '1.5 files', '2,000 files']);
  assert.equal(createTranslator('id', tree).tp('files', 1), '1 files');
});

test('a key without a text of that kind shows itself', () => {
  const missing: string[] = [];
  const loose = createTranslator('en', tree, (key) => missing.push(key)) as unknown as {
    t: (key: string) => string;
    tp: (key: string, count: number) => string;
  };
  for (const key of ['nothing', 'files', 'files.one', 'plain.length', 'constructor']) assert.equal(loose.t(key), key);
  assert.equal(loose.tp('plain', 1), 'plain');
  assert.equal(missing.length, 6);
});

test('only exactly two forms make a plural entry', () => {
  assert.ok(isPluralEntry({ one: 'a', other: 'b' }));
  for (const entry of [{ one: 'a', other: 'b', zero: 'c' }, { one: 'a', other: 5 }, { one: 'a' }, null, 'a']) {
    assert.ok(!isPluralEntry(entry));
  }
});

test('the page picks its language by the setting, then by the locale', () => {
  const cases: Array<[setting: string, locale: string, expected: string]> = [
    ['en', 'id-ID', 'en'],
    ['system', ' ID_id ', 'id'],
    ['system', 'in', 'id'],
    ['system', 'in-ID', 'id'],
    ['system', 'inh', 'en'],
    ['system', 'en-GB', 'en'],
  ];
  for (const [setting, locale, expected] of cases) assert.equal(resolveLang(setting, locale), expected, locale);
});
