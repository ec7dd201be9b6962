import assert from 'node:assert/strict';
import { test } from 'vitest';
import { codePointLength, HUB_NAME_PATTERN, INSTANCE_ID_PATTERN, isPrintableText } from './identifiers';

test('only real service ids pass, since they name folders', () => {
  const cases: Array<[string, boolean]> = [
    ['whatsapp-0a1b2c', true],
    [`${'a'.repeat(57)}-0a1b2c`, true],
    [`${'a'.repeat(58)}-0a1b2c`, false],
    ['whatsapp-0a1b2', false],
    ['WhatsApp-0a1b2c', false],
    ['../whatsapp-0a1b2c', false],
    ['whatsapp-0a1b2c\n', false],
  ];
  for (const [id, valid] of cases) assert.equal(INSTANCE_ID_PATTERN.test(id), valid, id);
});

test('a name for the hub starts with a letter or digit and ends in time', () => {
  const cases: Array<[string, boolean]> = [
    ['custom', true],
    ['a'.repeat(128), true],
    ['a'.repeat(129), false],
    ['-custom', false],
  ];
  for (const [name, valid] of cases) assert.equal(HUB_NAME_PATTERN.test(name), valid, name);
});

test('finds what could hide in a text, and counts whole characters', () => {
  const hidden = ['\n', '\u0085', '\u2028', '\u202E', '\u2066', '\u{E0041}'];
  for (const mark of hidden) assert.equal(isPrintableText(`a${mark}b`), false, mark.codePointAt(0)?.toString(16));
  assert.equal(isPrintableText('Zoë 👩‍💻 محمد'), true);
  assert.equal(codePointLength('a😀'), 2);
});
