import assert from 'node:assert/strict';
import { test } from 'vitest';
import { buildReverseIndex, retranslate } from './retranslate';

// The same keys, so that a text can be followed from one side to the other.
const id = {
  same: { a: 'Tutup', b: 'Tutup', c: 'Hapus', d: 'Hapus' },
  short: 'x',
  bare: '{a} {b}',
  twice: 'dari {name} untuk {name}',
  size: 'Ukuran berkas {size}',
  long: '{name} sudah selesai diunduh',
  longer: 'Berkas {name} sudah selesai diunduh',
  files: { one: '{count} berkas terkirim', other: '{count} berkas terkirim' },
};
const en = {
  same: { a: 'Close', b: 'Shut', c: 'Remove', d: 'Remove' },
  short: 'y',
  bare: '{b} {a}',
  twice: 'from {name} to {name}',
  size: 'File size {size}',
  long: '{name} is downloaded',
  longer: 'File {name} is downloaded',
  files: { one: '{count} file sent', other: '{count} files sent' },
};
const index = buildReverseIndex(id);

const cases: Array<[name: string, text: string, expected: string]> = [
  ['two keys that differ in the other language', 'Tutup', 'Tutup'],
  ['two keys that agree in the other language', 'Hapus', 'Remove'],
  ['a single character', 'x', 'x'],
  ['a text of placeholders only', 'satu dua', 'satu dua'],
  ['one placeholder filled in two ways', 'dari Ani untuk Budi', 'dari Ani untuk Budi'],
  ['one placeholder filled twice alike', 'dari Ani untuk Ani', 'from Ani to Ani'],
  ['the longer of two patterns', 'Berkas a.pdf sudah selesai diunduh', 'File a.pdf is downloaded'],
  ['a grouped number', 'Ukuran berkas 12.000', 'File size 12,000'],
  ['a decimal number', 'Ukuran berkas 2.5', 'File size 2.5'],
  ['a count that takes the other form', '1.234 berkas terkirim', '1,234 files sent'],
  ['a count of one', '1 berkas terkirim', '1 file sent'],
  ['a count that is not written as one', '1234 berkas terkirim', '1234 berkas terkirim'],
  ['a value with a line break', 'a\nb sudah selesai diunduh', 'a\nb is downloaded'],
];
for (const [name, text, expected] of cases) {
  test(name, () => assert.equal(retranslate(text, index, { tree: en, from: 'id', to: 'en' }), expected));
}
