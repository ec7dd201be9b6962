import { expect, test } from 'vitest';
import { clipCodePoints, shortenText, shortenToCharacters } from './cut-text';

test.each([
  ['abc', 3, ['abc', 'abc', 'abc']],
  ['abcd', 3, ['abc', 'ab…', 'ab…']],
  ['a😀😀', 4, ['a😀', 'a😀…', 'a😀😀']],
  ['a😀😀b', 3, ['a😀', 'a…', 'a😀…']],
])('keeps characters whole: %s in %i', (text, max, kept) => {
  expect([clipCodePoints, shortenText, shortenToCharacters].map((cut) => cut(text, max))).toEqual(kept);
});
