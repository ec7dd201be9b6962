/*
 * Pins down the exact text that the two wrappers make. Styles are compared as strings, while the
 * script is really run, with a fake console, to see that it works and where its error goes.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { wrapCustomScript, wrapCustomStyle } from './custom-code';

const styles: Array<[name: string, style: string, wrapped: string]> = [
  ['a plain one', '\ufeffp { color: red }', '@layer halvana-custom {\np { color: red }\n}\n'],
  ['only spaces', ' \n', ''],
  [
    'rules that must come first',
    `/* fonts */ @charset "utf-8"; @import url(https://fonts.example/css?w=400;700); @IMPORT 'a;b.css' print;p{}`,
    `@import url(https://fonts.example/css?w=400;700);\n@IMPORT 'a;b.css' print;\n@layer halvana-custom {\np{}\n}\n`,
  ],
  ['many comments', '/* a */'.repeat(99), `@layer halvana-custom {\n${'/* a */'.repeat(99)}\n}\n`],
  ['a rule without its end', '@import "a.css"', '@layer halvana-custom {\n@import "a.css"\n}\n'],
];
for (const [name, style, wrapped] of styles) {
  test(`style: ${name}`, () => assert.equal(wrapCustomStyle(style), wrapped));
}

test('a script may end with a comment, and its error stays in the console', () => {
  const errors: unknown[] = [];
  // The fake console is a parameter and so hides the real one. If the closing comment swallowed
  // the end of the wrapper, this line would already throw.
  const run = new Function('console', 'seen', wrapCustomScript('seen.push(1); null.x // done'));
  const seen: number[] = [];
  run({ error: (...words: unknown[]) => errors.push(...words) }, seen);
  // Two, because one `console.error` call passes a text and the error itself.
  assert.deepEqual([seen, errors.length], [[1], 2]);
});
