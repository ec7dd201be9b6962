/*
 * Pins the score for each kind of match, then the order of whole entries. Queries are normalised
 * before they are scored, as the scoring function expects, while it normalises the text itself.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { normalizeSearchText, paletteScore, rankPaletteEntries } from './ranking';

/**
 * "wtsp" reaches over the seven letters of "whatsap", hence 4 / 7. "hts" scores nothing because
 * its first letter is inside a word.
 */
const scores: Array<[query: string, text: string, expected: number]> = [
  ['WhatsApp  web', 'WhatsApp Web', 1],
  ['whats', 'WhatsApp Web', 0.9],
  ['web', 'WhatsApp Web', 0.85],
  ['we', 'WhatsApp Web', 0.75],
  ['we wh', 'WhatsApp Web', 0.7],
  ['wa we', 'WhatsApp Web', 0.7],
  ['app', 'WhatsApp Web', 0.5],
  ['wtsp', 'WhatsApp Web', 0.4 * (4 / 7)],
  ['wb', 'WhatsApp Web', 0.4 * (2 / 3)], // from the second word, where they lie closer together
  ['hts', 'WhatsApp Web', 0],
  ['g-mail', 'Gmail', 0.4],
  ['cafe', 'Café', 1],
  ['“', 'Gmail', 0],
  ['(', 'Toko (baru)', 0.5],
];
for (const [query, text, expected] of scores) {
  test(`"${query}" in "${text}"`, () => {
    assert.ok(Math.abs(paletteScore(text, normalizeSearchText(query)) - expected) < 1e-9);
  });
}

test('the best entry comes first, also when only one of its keywords fits, and equals keep their order', () => {
  const entries = [
    { label: 'Buka pengaturan' },
    { label: 'Tema: Gelap', keywords: ['dark', 'theme'] },
    { label: 'Darurat' },
    { label: 'Dark', keywords: ['service'] },
    { label: 'Darkroom' },
  ];
  const found = (query: string) => rankPaletteEntries(entries, query).map(({ label }) => label);
  // The first two both score 1, one by a keyword and one by its label. "Darkroom" gets 0.9 as a
  // prefix.
  assert.deepEqual(found('dark'), ['Tema: Gelap', 'Dark', 'Darkroom']);
  assert.equal(found(' ').length, entries.length);
});
