import assert from 'node:assert/strict';
import { test } from 'vitest';
import { utf8Bytes } from './utf8-length';

test('counts as an encoder does', () => {
  const text = 'a\u007F\u0080é\u07FF\u0800€\uFFFF😀\uD800x\uDC00';
  assert.equal(utf8Bytes(text), new TextEncoder().encode(text).length);
});
