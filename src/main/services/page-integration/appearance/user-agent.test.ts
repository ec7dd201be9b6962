/*
 * Checks which user agent comes out for each wanted browser, on one made-up Linux machine.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { resolveUserAgent } from './user-agent';

const browserUserAgent = 'Mozilla/5.0 (X11; Linux x86_64) Chrome/156.0.0.0 Safari/537.36';
const linux = { browserUserAgent, platform: 'linux', arch: 'arm64' };

/**
 * `arm64` turns into `aarch64` in the Firefox text. Blank text, a line break, characters a header
 * cannot carry and 513 characters, one more than allowed, all fall back to the browser's own.
 */
const cases: Array<[wanted: string, userAgent: string]> = [
  ['chrome', browserUserAgent],
  ['firefox', 'Mozilla/5.0 (X11; Linux aarch64; rv:153.0) Gecko/20100101 Firefox/153.0'],
  ['  My browser/1 ', 'My browser/1'],
  ['  ', browserUserAgent],
  ['Two\nlines', browserUserAgent],
  ['日本', browserUserAgent],
  ['x'.repeat(513), browserUserAgent],
];
test('a service says it is the wanted browser, as far as that can be sent', () => {
  const answers = cases.map(([wanted]) => resolveUserAgent(wanted, linux));
  assert.deepEqual(
    answers,
    cases.map(([, userAgent]) => userAgent),
  );
});
