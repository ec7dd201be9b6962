import assert from 'node:assert/strict';
import { test } from 'vitest';
import { clipChars, multiLine, printableLabel, singleLine } from './clean-text';

test('takes out what could mislead a reader or break a frame', () => {
  const dirty = ' a\0\u202Eb\u{E0041}\r\n\u0007c\u2028\td\uD83D 😀 ';
  assert.equal(singleLine(dirty), 'ab c d\uFFFD 😀');
  assert.equal(multiLine(dirty), ' ab\nc\u2028\td\uFFFD 😀 ');
});

test('cuts between whole characters', () => {
  assert.equal(clipChars('a😀😀😀', 2), 'a😀');
  assert.equal(printableLabel('ab cd', 3), 'ab');
  assert.equal(printableLabel(7, 3), '');
});
