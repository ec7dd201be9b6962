import assert from 'node:assert/strict';
import { test } from 'vitest';
import { checkLabel, type LabelRisk } from './label-check';
import { LOOKALIKE, STRONG_SET } from './lookalike-letters';

// [what it is, name, risks, what is shown (when not the name itself), what the listed characters look like]
const cases: Array<[string, string, LabelRisk[], string?, string?]> = [
  ['plain letters and digits', 'Sari 24', []],
  ['nothing', '', []],
  ['a Cyrillic letter among Latin ones', 'S\u0430ri', ['confusable', 'mixed'], undefined, 'a'],
  ['a Latin look-alike among Latin letters', 'S\u0251ri', ['confusable'], undefined, 'a'],
  ['a word of Cyrillic look-alikes', '\u041c\u0410\u041a', ['confusable'], undefined, 'M A K'],
  ['one Cyrillic letter alone', '\u0430', []],
  ['Cyrillic with a letter of its own', '\u0434\u0430', []],
  ['faint look-alikes alone', '\u0432\u043d', []],
  ['Latin small capitals alone', '\u1d00\u1d05', ['confusable'], undefined, 'A D'],
  ['a Cyrillic letter shaped like a digit', 'Budi\u0417', ['confusable', 'mixed'], undefined, '3'],
  ['full-width letters', '\uff21\uff22', ['styled'], undefined, 'A B'],
  ['forms of several letters', '\u2469\ufb01\u00e9\u24b6\u00b5', ['styled'], undefined, '10 fi'],
  ['a hidden space', 'Sa\u200bri', ['invisible'], 'Sari'],
  ['turned text', 'Sa\u202eri', ['bidi'], 'Sari'],
  ['a joined emoji with a skin tone', '\u{1f469}\u{1f3fd}\u200d\u{1f4bb}', []],
  ['a joiner between Arabic letters', '\u0645\u06cc\u200c\u062e', []],
  ['a joiner between Latin letters', 'a\u200cb', ['invisible'], 'ab'],
  ['a joiner at the end', '\u0645\u200c', ['invisible'], '\u0645'],
  ['an emoji mark after a heart and after a letter', '\u2764\ufe0fa\ufe0f', ['invisible'], '\u2764\ufe0fa'],
  ['a variant of an ideograph', '\u845b\u{e0100}', []],
  ['a flag of hidden tags', '\u{1f3f4}\u{e0067}\u{e0062}\u{e007f}', ['invisible'], '\u{1f3f4}'],
  ['half a character', 'a\ud800', ['invisible'], 'a'],
  ['only invisible characters', '\u3164\u2800', ['invisible'], ''],
  ['turned text before a look-alike', '\u202eSar\u0456', ['confusable', 'mixed', 'bidi'], 'Sar\u0456', 'i'],
  [
    'more look-alikes than are listed, one of them twice',
    'x\u0430\u0430\u0435\u043e\u0440\u0441\u0445\u0443\uff21',
    ['confusable', 'styled', 'mixed'],
    undefined,
    'a e o p c x',
  ],
];
for (const [what, name, risks, display = name, looksLike = ''] of cases) {
  test(what, () => {
    const check = checkLabel(name);
    assert.deepEqual(check.risks, risks);
    assert.equal(check.display, display);
    assert.equal(check.chars.map((char) => char.looksLike).join(' '), looksLike);
  });
}

test('writes a character out as its code point', () => {
  const codes = checkLabel('S\u0430ri \u{1d400}').chars.map((char) => char.codePoint);
  assert.deepEqual(codes, ['U+0430', 'U+1D400']);
});

test('no look-alike is listed twice', () => {
  assert.equal(STRONG_SET.size, 101);
  assert.equal(LOOKALIKE.size, 138);
});
