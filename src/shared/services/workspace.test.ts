/*
 * Runs good and bad icons through isValidWorkspaceIcon, with the icon as the failure message; the
 * name of 65 letters is one over the limit.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { isValidWorkspaceIcon } from './workspace';

test('an icon is the name of one or exactly one emoji', () => {
  const valid = ['folder', 'chat-bubble', 'a1', '🚀', '🇮🇩', '👍🏽', '👩‍💻'];
  const invalid = ['', 'Folder', 'a--b', '-a', 'a_b', '🚀🚀', 'a🚀', 'é', 'a'.repeat(65)];
  for (const icon of valid) assert.equal(isValidWorkspaceIcon(icon), true, icon);
  for (const icon of invalid) assert.equal(isValidWorkspaceIcon(icon), false, icon);
});
