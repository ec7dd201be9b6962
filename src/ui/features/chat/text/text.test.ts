/*
 * Checks the two text functions through tables of cases. Each result is written back into one
 * string with brackets around the special pieces, so a single comparison covers both the division
 * and the text that must survive it. The address a link opens does not show in that string and has
 * a test of its own.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { highlightTerms } from './highlight-terms';
import { tokenizeMessageText } from './message-tokens';

const mentions = new Map([['sari_w', 'account-1']]);

// Links stand in <…>, mentions in {…}.
const marked = (text: string) =>
  tokenizeMessageText(text, mentions)
    .map((token) => (token.t === 'text' ? token.v : token.t === 'link' ? `<${token.v}>` : `{${token.v}}`))
    .join('');

/**
 * The overlong address has 18 + 2,048 characters and stays text. In the last case the link starts
 * only after 32,000 characters.
 */
const cases: Array<[what: string, text: string, marked: string]> = [
  ['the end of a sentence', 'See https://a.example/b.', 'See <https://a.example/b>.'],
  ['balanced brackets', 'https://a.example/b_(c)', '<https://a.example/b_(c)>'],
  ['a link in brackets', '(https://a.example/b_(c)),', '(<https://a.example/b_(c)>),'],
  ['no word boundary', 'xhttps://a.example', 'xhttps://a.example'],
  ['a name before the host', 'https://bank.example@evil.example/', 'https://bank.example@evil.example/'],
  ['turned text behind a link', 'https://a.example/\u202ea', '<https://a.example/>\u202ea'],
  ['too long for a link', `https://a.example/${'a'.repeat(2_048)}`, `https://a.example/${'a'.repeat(2_048)}`],
  ['mentions', '@Sari_W, (@sari_w) x@sari_w @sari_wulan', '{@Sari_W}, ({@sari_w}) x@sari_w @sari_wulan'],
  ['somebody whom the message does not mention', '@budi_p', '@budi_p'],
  ['a mention inside a link', 'www.a.example/@sari_w', '<www.a.example/@sari_w>'],
  ['beyond the limit', `${'a '.repeat(16_000)}www.a.example`, `${'a '.repeat(16_000)}www.a.example`],
];
for (const [what, text, wanted] of cases) test(what, () => assert.equal(marked(text), wanted));

// The shown text stays as typed, while the parsed address gains a scheme, a host in lower case and
// a final slash.
test('a link without a scheme opens safely', () => {
  assert.deepEqual(tokenizeMessageText('WWW.a.example'), [
    { t: 'link', v: 'WWW.a.example', href: 'https://www.a.example/' },
  ]);
});

// Hits stand in […].
const highlights: Array<[text: string, query: string, marked: string]> = [
  ['abcb', 'ab b', '[ab]c[b]'],
  ['Halo Sari', 'SARI', 'Halo [Sari]'],
  ['text', '  ', 'text'],
  ['İstanbul dan İzmir', 'izmir dan', 'İstanbul [dan] İzmir'],
  ['😀 teh', 'teh', '😀 [teh]'],
];
// In "abcb" the term "b" first lies inside the hit "ab"; it is sought again from 2 and found at 3.
for (const [text, query, wanted] of highlights) {
  test(`"${query}" in "${text}"`, () => {
    const pieces = highlightTerms(text, query);
    assert.equal(pieces.map(({ v, hit }) => (hit ? `[${v}]` : v)).join(''), wanted);
  });
}
