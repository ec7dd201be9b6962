import assert from 'node:assert/strict';
import { test } from 'vitest';
import { createChatSubstitute } from '../../chat/accounts/substitute';
import { createTeamSubstitute } from '../../sharing/team/substitute';

const lang = () => 'en' as const;

test('what is not there says so, and never pretends that something was done', async () => {
  const team = createTeamSubstitute({ lang });
  assert.deepEqual(await team.setMemberPin(), { ok: false, reason: 'unavailable' });
  assert.deepEqual(await createChatSubstitute()['hvchat:sendMessage'](), { ok: false, error: 'unavailable' });

  const refusal = { code: 'not_implemented', message: /Team Access is not available/ };
  await assert.rejects(async () => team.setEnabled(), refusal);
});
