/*
 * Feeds typed language lists to `normalizeAcceptLanguage` and compares the whole header value,
 * with null for a list that is refused.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { normalizeAcceptLanguage } from './accept-language';

/**
 * The last row has valid subtags but 136 characters, so only the length limit of 128 refuses it.
 */
const cases: Array<[typed: string, header: string | null]> = [
  ['id-ID,en-US,en', 'id-ID,en-US;q=0.9,en;q=0.8'],
  [' id-ID, en-US;q=0.8, en ', 'id-ID,en-US;q=0.8,en'],
  ['en;q=1.000, zh-Hant-TW;Q = 0.70, de;q=0.', 'en,zh-Hant-TW;q=0.7,de;q=0'],
  ['*', '*'],
  ['a,b,c,d,e,f,g,h,i,j', 'a,b;q=0.9,c;q=0.8,d;q=0.7,e;q=0.6,f;q=0.5,g;q=0.4,h;q=0.3,i;q=0.2,j;q=0.1'],
  ['a,b,c,d,e,f,g,h,i,j,k', null],
  ['', null],
  ['en,,id', null],
  ['en-', null],
  ['en;q=1.5', null],
  ['en;q=0.5;q=0.3', null],
  ['en\r\nX-Other: 1', null],
  [`${'abcdefgh-'.repeat(15)}a`, null],
];
for (const [typed, header] of cases) {
  test(`languages "${typed}"`, () => assert.equal(normalizeAcceptLanguage(typed), header));
}
