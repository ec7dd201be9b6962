import assert from 'node:assert/strict';
import { test } from 'vitest';
import {
  scopeCovers,
  sendGuardFamily,
  WHATSAPP_POLICY_CLAMP,
  WHATSAPP_POLICY_DEFAULTS,
  WHATSAPP_POLICY_KEYS,
} from './automation-policy';

test('every default lies within the range that the hub may set', () => {
  for (const key of WHATSAPP_POLICY_KEYS) {
    const [min, max] = WHATSAPP_POLICY_CLAMP[key];
    const value = WHATSAPP_POLICY_DEFAULTS[key];
    assert.ok(min <= value && value <= max, key);
  }
});

test('only the consumer WhatsApp has the strict rules', () => {
  assert.equal(sendGuardFamily('whatsapp'), 'whatsapp');
  assert.equal(sendGuardFamily('whatsapp-business'), 'other');
});

test('a kill rule stops its own operation, or all', () => {
  assert.deepEqual(
    (['send', 'read', 'events'] as const).map((operation) => [
      scopeCovers('all', operation),
      scopeCovers('send', operation),
    ]),
    [
      [true, true],
      [true, false],
      [true, false],
    ],
  );
});
