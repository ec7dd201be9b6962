import assert from 'node:assert/strict';
import { test } from 'vitest';
import { installManualBridge } from '../../../testing/fixtures/manual-bridge';
import { reportUiError } from './error-report';

let now = 1_000_000;
/** What reaches the core for an error; the reports lie far enough apart. */
function reported(error: unknown, componentStack?: string) {
  const { notices } = installManualBridge();
  reportUiError('boundary', error, componentStack, (now += 10_000));
  return notices[0]?.[1] as { message: string; stack?: string };
}

test('says of an error what the log may hold', () => {
  const error = new Error('broken');
  assert.deepEqual(reported(error), { source: 'boundary', message: 'broken', stack: error.stack });
  assert.deepEqual(reported('text', '\n  at A\n'), { source: 'boundary', message: 'text', stack: 'at A' });
  assert.equal(reported({ secret: 1 }).message, 'non-Error: object');
});

test('cuts what is too long, but never a character', () => {
  assert.equal(reported('x'.repeat(500)).message, 'x'.repeat(500));
  assert.equal(reported('x'.repeat(501)).message, `${'x'.repeat(499)}…`);
  assert.equal(reported(`${'x'.repeat(498)}😀y`).message, `${'x'.repeat(498)}…`);
});

test('sends one report a second, and never fails', () => {
  const { notices } = installManualBridge();
  const sent = [0, 500, 1_000].map((ms) => reportUiError('window', 'x', undefined, now + 20_000 + ms));
  assert.deepEqual([sent, notices.length], [[true, false, true], 2]);
  Object.assign(globalThis, { hv: undefined });
  assert.equal(reportUiError('window', 'x', undefined, now + 90_000), false);
});
