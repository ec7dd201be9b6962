import assert from 'node:assert/strict';
import { test } from 'vitest';
import { createChatSubstitute } from '../../chat/accounts/substitute';

test('what is not there says so, and never pretends that something was done', async () => {
  assert.deepEqual(await createChatSubstitute()['hvchat:sendMessage'](), { ok: false, error: 'unavailable' });
});
