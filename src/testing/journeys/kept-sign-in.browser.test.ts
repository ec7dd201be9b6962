// A site keeps its sign-in in a cookie that ends with the browser. It outlasts a restart wherever it can be sealed.
import assert from 'node:assert/strict';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { onTestFinished, test } from 'vitest';
import { startApplication } from '../desk/application';
import { until } from '../desk/private-desktop';
import { startSite } from '../fixtures/test-sites';

const ID = 'custom-00000a';
/**
 * A value that is easy to recognise, as it is searched for in the raw cookie file.
 */
const SIGN_IN = 'sid=only-for-this-session';

for (const hasKeyring of [true, false]) {
  test(`a session cookie is ${hasKeyring ? 'kept, sealed, with' : 'dropped without'} a keyring`, async () => {
    // The inbox is fetched only after the sign-in was answered, so its load proves that the cookie
    // was set.
    const site = await startSite('Mail', `<script>fetch('/sign-in').then(() => fetch('/inbox'))</script>`);
    onTestFinished(site.stop);
    // The cookie has neither an expiry nor a maximum age, which makes it one of the session.
    site.answerWith(({ url }, response) => {
      if (url === '/sign-in') response.writeHead(204, { 'Set-Cookie': `${SIGN_IN}; HttpOnly` }).end();
      return url === '/sign-in';
    });
    const app = await startApplication({
      services: [{ id: ID, type: 'custom', url: site.url }],
      hasKeyring,
      isAttached: false,
    });
    onTestFinished(app.stop);
    await until(() => site.loads.includes('/inbox'), 'the sign-in', 30_000);

    await app.quit();
    // Read after the quit, and as latin1, which turns each byte into one character and so can
    // search a binary file.
    const file = readFileSync(join(app.userData, `Partitions/svc-${ID}/Cookies`), 'latin1');
    assert.doesNotMatch(file, /only-for-this-session/);
    // Only the first request after the restart tells anything: the page signs in again by itself
    // and gets a new cookie.
    site.cookies.length = 0;
    await app.start();
    await until(() => site.cookies.length > 0, 'the next visit', 30_000);
    assert.equal(site.cookies[0]?.includes(SIGN_IN), hasKeyring);
  });
}
