import assert from 'node:assert/strict';
import { test } from 'vitest';
import { maskEmailHint } from './account-contract';

test('hints at an address without showing it', () => {
  const cases: Array<[unknown, string]> = [
    ['budi@Example.ORG', 'b•••@example.org'],
    ['"a@b"@example.org', '"•••@example.org'],
    ['😀x@example.org', '😀•••@example.org'],
    ['@example.org', '•••'],
    ['budi@', '•••'],
    ['budi', '•••'],
    [null, '•••'],
  ];
  for (const [email, hint] of cases) assert.equal(maskEmailHint(email), hint, String(email));
});
