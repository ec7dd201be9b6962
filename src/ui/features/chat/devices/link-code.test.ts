/*
 * Checks how text is read into digits, a stray mark and a problem, using a table of inputs, and
 * how an edit changes the digits and moves the caret.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { editLinkCode, formatLinkCode, linkCodeProblem, readLinkCodeDigits } from './link-code';

const CODE = '01234567890123456789';

// [text, digits, problem, other text in it]
const cases: Array<[string, string, string | null, boolean]> = [
  ['0123-4567 8901.2345/6789', CODE, null, false],
  [`Kode: ${formatLinkCode(CODE)} ya`, CODE, null, true],
  ['a', '', 'stray', true],
  ['12 3', '123', 'short', false],
  [`${CODE}12345`, `${CODE}12345`, 'long', false],
  ['1'.repeat(40), '1'.repeat(32), 'long', false],
  ['\u0661\u06f2\uff13', '123', 'short', false],
];
for (const [text, digits, problem, stray] of cases) {
  test(`reads "${text.slice(0, 40)}"`, () => {
    const input = readLinkCodeDigits(text);
    assert.deepEqual([input, linkCodeProblem(input)], [{ digits, stray }, problem]);
  });
}

test('the caret steps over the spaces, which are never deleted alone', () => {
  // Draws the caret as "|" in the grouped text, so one string checks both.
  const edit = (...args: Parameters<typeof editLinkCode>) => {
    const { text, caret } = editLinkCode(...args);
    return `${text.slice(0, caret)}|${text.slice(caret)}`;
  };
  assert.equal(edit('1234', '12345', 5, 'insertText'), '1234 5|');
  // The space of "1234 5" was deleted, so the digits are unchanged but the text is shorter.
  // Backspace then takes the 4 before it.
  assert.equal(edit('12345', '12345', 4, 'deleteContentBackward'), '123|5');
  assert.equal(edit('12345', '12345', 4, 'deleteContentForward'), '1234|');
});
