import assert from 'node:assert/strict';
import { test } from 'vitest';
import { resolveKey } from './key-rules';
import type { WireKeyRule } from './page-wire';

const rules: WireKeyRule[] = [
  { key: 'k', modifiers: ['control'], isKept: true, id: 'palette' },
  { code: 'Digit1', modifiers: ['alt'], isKept: false, id: 'first' },
];
const press = (words: string, code = '') => {
  const parts = words.split('+');
  const has = (modifier: string) => parts.includes(modifier);
  const held = { ctrlKey: has('control'), altKey: has('alt'), shiftKey: has('shift'), metaKey: has('meta') };
  return { key: parts.at(-1) ?? '', code, ...held };
};

const cases: Array<[words: string, code: string, told: boolean, kept: boolean, browser: boolean, rule?: string]> = [
  ['control+K', 'KeyK', true, true, true, 'palette'],
  ['control+shift+k', 'KeyK', true, false, false],
  ['alt+¡', 'Digit1', true, false, false, 'first'], // another keyboard writes another letter with it
  ['a', 'KeyA', false, false, false], // typed text is not told
  ['shift+A', 'KeyA', false, false, false],
  ['Escape', 'Escape', true, false, false],
  ['control+t', 'KeyT', true, false, true],
  ['control+c', 'KeyC', true, false, false],
  ['control+shift+v', 'KeyV', true, false, false],
  ['control+r', 'KeyR', true, false, true],
  ['F12', 'F12', true, false, true],
];
for (const [words, code, isTold, isKept, isBrowserCommand, ruleId] of cases) {
  test(`${words} (${code})`, () => {
    const verdict = resolveKey(press(words, code), rules);
    assert.deepEqual(
      [verdict.isTold, verdict.isKept, verdict.isBrowserCommand, verdict.ruleId],
      [isTold, isKept, isBrowserCommand, ruleId],
    );
  });
}

test('on a keyboard with other letters or signs, too, the browser opens no window of its own and zooms nothing', () => {
  const keys: Array<[words: string, keyCode: number, isBrowserCommand: boolean]> = [
    ['control+т', 78, true], // the N of a Russian one
    ['control+с', 67, false], // its C, which copies
    ['control+shift+İ', 73, true], // the I of a Turkish one: tools for developers
    ['control+*', 189, true], // it lies where others have the minus
    ['control+Home', 36, false],
  ];
  for (const [words, keyCode, isBrowserCommand] of keys)
    assert.equal(resolveKey({ ...press(words), keyCode }, []).isBrowserCommand, isBrowserCommand, words);
});
