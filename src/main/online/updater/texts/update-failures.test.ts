/*
 * Checks how thrown values are sorted into kinds of failure and which words people then read. A
 * table of thrown values and expected kinds runs through the classifier, while the other two tests
 * match the finished English texts. The tests share no state and may run in any order.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { classifyUpdateError, type UpdateFailure } from './update-failures';
import { osUpdateNoticeText, rejectionMessage } from './update-texts';

/**
 * Puts fields such as `code` or `statusCode` onto a real Error, the way Node and network errors
 * carry them.
 */
const error = (message: string, facts = {}) => Object.assign(new Error(message), facts);
/**
 * Some rows pin down an order or a limit. "timeout" with ENOSPC must be a full disk, because that
 * rule comes before the one for timeouts; lower-case "eacces" must not count as a permission
 * failure. The last two show that values which are no errors are sorted too.
 */
const cases: Array<[unknown, UpdateFailure]> = [
  [error('sha512 checksum mismatch, expected a'), 'checksum'],
  [error('timeout', { code: 'ENOSPC' }), 'disk-full'],
  [error('EROFS: read-only file system'), 'permission'],
  [error('eacces'), 'unknown'],
  [error('net::ERR_INTERNET_DISCONNECTED'), 'offline'],
  [error('net::ERR_ABORTED'), 'unknown'],
  [error('', { code: 'ENETDOWN' }), 'offline'],
  [error('', { statusCode: 503 }), 'server'],
  [error('', { code: 'ERR_UPDATER_LATEST_VERSION_NOT_FOUND' }), 'server'],
  ['request timed out', 'offline'],
  [null, 'unknown'],
];
test('failures are told as something that a person can act on', () => {
  // The thrown value serves as the assertion's message, so a failing row can be told from the
  // others.
  for (const [thrown, expected] of cases) assert.equal(classifyUpdateError(thrown), expected, String(thrown));
});

test('a refused release sends people to the download page only where that helps', () => {
  const tell = (version: string, reason: 'expired' | 'version_jump') =>
    rejectionMessage({ version, reason }, 'en', 'halvana.example/unduh');
  assert.match(tell('1.4.0', 'expired'), /^Update 1\.4\.0 was rejected .* again from halvana\.example\/unduh\.$/);
  assert.match(tell('1.4.0', 'version_jump'), /Don't install update files from other sources/);
  assert.match(tell('<b>', 'expired'), /^The update was rejected/);
});

test('a notice that anybody may see names no version, also as a reminder', () => {
  // All three flags are set at once to show that the generic look overrides the other two.
  const { title, body } = osUpdateNoticeText('1.4.0', 'en', { isGeneric: true, isReminder: true, isClickOnly: true });
  assert.deepEqual([title, body], ['Update available', 'A new version is ready to install.']);
});
