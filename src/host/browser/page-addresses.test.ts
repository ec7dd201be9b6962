/*
 * Checks that an address of a listed scheme survives the way to the browser and back, and that
 * other addresses pass through both ways unchanged.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { isOwnPage, toBrowserAddress, toCoreAddress } from './page-addresses';

const schemes = new Set(['app']);

test('addresses of our own pages come back as they went, and sites are left alone', () => {
  for (const address of ['app://hv/', 'app://liveview/a%20b?c=d#e']) {
    const seen = toBrowserAddress(address, schemes);
    assert.ok(isOwnPage(seen));
    assert.equal(toCoreAddress(seen), address);
  }
  // The last one carries an own-looking address in its query, which must not make it ours.
  for (const address of [
    'https://example.com/',
    'other://hv/',
    'https://x.invalid/?https://hv.app.app-page.invalid/',
  ]) {
    assert.equal(toBrowserAddress(address, schemes), address);
    assert.equal(toCoreAddress(address), address);
    assert.ok(!isOwnPage(address));
  }
});
