import assert from 'node:assert/strict';
import { test } from 'vitest';
import { blockedLinkNotice, blockedLinkToast } from './blocked-link';

test('offers the address or number behind a link for copying', () => {
  const cases: Array<[string, string | undefined]> = [
    ['mailto:a%40example.com?subject=x', 'a@example.com'],
    [' TEL:%20+62%20812\u202E-3#x', '+62 812-3'],
    ['tel://112', '112'],
    ['mailto:100%', '100%'],
    [`mailto:${'a'.repeat(511)}😀`, 'a'.repeat(511)],
    ['mailto:?subject=x', ''],
    ['https://example.com/mailto:a', undefined],
  ];
  for (const [address, copyText] of cases) assert.equal(blockedLinkNotice(address)?.copyText, copyText, address);
  assert.equal('copyText' in blockedLinkToast('mailto:', 'en')!, false);
});
