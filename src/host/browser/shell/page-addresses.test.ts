import assert from 'node:assert/strict';
import { test } from 'vitest';
import { isOwnPage, toBrowserAddress, toCoreAddress } from './page-addresses';

const schemes = new Set(['app']);

test('addresses of our own pages come back as they went, and sites are left alone', () => {
  for (const address of ['app://hv/', 'app://liveview/a%20b?c=d#e']) {
    const seen = toBrowserAddress(address, schemes);
    assert.ok(isOwnPage(seen));
    assert.equal(toCoreAddress(seen, schemes), address);
  }
  for (const address of [
    'https://example.com/',
    'other://hv/',
    'https://x.invalid/?https://hv.app.app-page.invalid/',
  ]) {
    assert.equal(toBrowserAddress(address, schemes), address);
    assert.equal(toCoreAddress(address, schemes), address);
    assert.ok(!isOwnPage(address));
  }
});

test('no site passes for another, or for a page of ours', () => {
  for (const address of [
    'https://web.tele.https.app-page.invalidgram.org/',
    'https://web.telegram.org.https.app-page.invalid/',
    'https://h.app.app-page.invalidv/',
    'https://hv.app.app-page.invalid.example.com/',
    'https://hv.app.app-page.invalid:x@example.com/',
  ]) {
    assert.equal(toCoreAddress(address, schemes), address);
  }
});
