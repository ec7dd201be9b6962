/*
 * Checks that engine failures are recognised by number or by a name within a text, and that proxy
 * failures are told from others.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { classifyEngineError, isProxyLoadError } from './classify-errors';

test("the engine's errors are known by number and inside a message", () => {
  // The last three must stay unknown: a number that is not in the table, a longer name that merely
  // begins like a known one, and an empty text.
  const failures = [-106, 'load failed: net::ERR_PROXY_AUTH_REQUESTED (-127)', -128, 'ERR_TIMED_OUT_LATER', ''];
  const keys = failures.map((failure) => classifyEngineError(failure).key);
  assert.deepEqual(keys, ['net.offline', 'net.auth', 'net.unknown', 'net.unknown', 'net.unknown']);
  // -2 is not a listed code, so the name in the description decides. In the next line neither the
  // number nor the name points to a proxy.
  assert.ok(isProxyLoadError(-2, 'net::ERR_SOCKS_CONNECTION_FAILED'));
  assert.ok(!isProxyLoadError(-105, 'ERR_NAME_NOT_RESOLVED'));
});
