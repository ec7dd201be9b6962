/*
 * Runs parseNotification on a table of raw notifications, one test for each row, so that a new
 * case needs a row and no code. A row names just the fields it is about, and the rest comes from
 * the defaults in the loop.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { parseNotification } from './notifications';

/**
 * The prefix counts towards the length, so picture(65_537) is one character longer than the
 * longest picture that still passes.
 */
const picture = (length: number) => `data:image/png;base64,${'A'.repeat(length)}`.slice(0, length);

/**
 * Null means that the whole notification is refused, while an empty object means that the odd
 * field alone is dropped. In the cut case the 255th place would hold the first half of the emoji,
 * so 254 letters and the ellipsis remain.
 */
const cases: Array<[name: string, given: Record<string, unknown>, changed: Record<string, unknown> | null]> = [
  ['nothing to read', { title: ' \n', body: undefined }, null],
  ['control characters', { title: '\tone\r\n\u0085two ' }, { title: 'one two' }],
  ['half a character at the cut', { title: `${'x'.repeat(254)}😀${'x'.repeat(9)}` }, { title: `${'x'.repeat(254)}…` }],
  ['an address', { icon: 'HTTPS://x/a.png' }, { icon: 'HTTPS://x/a.png' }],
  ['a long address', { icon: `https://x/${'a'.repeat(2_048)}` }, {}],
  ['a picture', { icon: picture(65_536) }, { icon: picture(65_536) }],
  ['a large picture', { icon: picture(65_537) }, {}],
  ['no picture', { icon: 'data:text/html;base64,AA' }, {}],
  ['another scheme', { icon: 'blob:https://x/1' }, {}],
  ['many buttons', { actions: 12 }, { actions: 10 }],
  ['no number of buttons', { actions: 1.5 }, {}],
  ['wrong types', { silent: 1, requireInteraction: 'yes', tag: 5 }, {}],
];

for (const [name, given, changed] of cases) {
  test(`a notification with ${name}`, () => {
    const expected = changed && { title: 'News', body: '', silent: false, ...changed };
    assert.deepEqual(parseNotification({ title: 'News', ...given }), expected);
  });
}
