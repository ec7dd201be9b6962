import { expect, test } from 'vitest';
import { mergeSuggestions } from './word-rules';

const cases: Array<[word: string, found: string[][], merged: string[]]> = [
  ['wrold', [['rol'], ['world', 'wold']], ['world', 'rol', 'wold']],
  ['kemarn', [['kemarin', 'kemari'], ['Kerman']], ['kemarin', 'Kerman', 'kemari']],
  [
    'adress',
    [
      ['adres', 'dresoar'],
      ['dress', 'address', 'a dress'],
    ],
    ['address', 'adres', 'dress', 'dresoar', 'a dress'],
  ],
  ['internasionl', [[], ['international']], ['international']],
  ['gggggggg', [[], []], []],
];
test('the language that somebody seems to write in comes first', () => {
  for (const [word, found, merged] of cases) expect(mergeSuggestions(word, found)).toEqual(merged);
});
