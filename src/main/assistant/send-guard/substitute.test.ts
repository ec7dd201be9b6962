import assert from 'node:assert/strict';
import { test } from 'vitest';
import { nullLogger } from '../../base/logging/logger';
import { createSendGuardSubstitute } from './substitute';

const sendGuard = createSendGuardSubstitute({ lang: () => 'en', log: nullLogger });

test('without a send guard every message may go', async () => {
  const ticket = await sendGuard.preflight({ account: 'wa-1', service: 'whatsapp' }, 'ai');
  assert.deepEqual([ticket.kind, ticket.instanceId, ticket.family], ['ticket', 'wa-1', 'whatsapp']);
});

test('it never pretends to have paused', async () => {
  await assert.rejects(sendGuard.pause(), { code: 'not_implemented', message: /send guard is not available/ });
});
