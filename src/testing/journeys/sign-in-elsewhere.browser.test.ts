// A work account: the provider's page hands the sign-in to the company's own page, which hands it back. Each does so by
// itself, with a form or a script, and nobody has clicked for a while.
import assert from 'node:assert/strict';
import { text } from 'node:stream/consumers';
import { onTestFinished, test } from 'vitest';
import { startApplication } from '../desk/application';
import { until } from '../desk/private-desktop';
import { startSite } from '../fixtures/test-sites';

/**
 * Builds a page that posts one word to an address by itself after 300 ms. The test chains such
 * pages over two sites: the provider's start page posts to the company, whose script moves on to a
 * password page, which posts back to the provider's welcome page. Both sites share one table of
 * answers and one list of received forms, and that list must hold the two posts in order, for each
 * type of service.
 */
const postsTo = (address: string, word: string) =>
  `<form method="post" action="${address}"><input name="word" value="${word}"></form>
  <script>setTimeout(() => document.forms[0].submit(), 300)</script>`;

for (const type of ['custom', 'discord']) {
  test(`a work account signs in to a service of the type ${type}`, async () => {
    // The company gets another host, so that the forms cross from one site to another.
    const [provider, company] = [await startSite('Provider'), await startSite('Company', '', '127.0.0.1')];
    for (const site of [provider, company]) onTestFinished(site.stop);
    const posted: string[] = [];
    const answers: Record<string, string> = {
      '/': postsTo(`${company.url}sign-in`, 'request'),
      '/sign-in': `<script>setTimeout(() => { location.href = '${company.url}password' }, 300)</script>`,
      '/password': postsTo(`${provider.url}welcome`, 'response'),
      '/welcome': 'Welcome',
    };
    for (const site of [provider, company]) {
      site.answerWith((request, response) => {
        const answer = answers[request.url ?? ''];
        if (answer === undefined) return false;
        if (request.method === 'POST') void text(request).then((body) => posted.push(`${request.url} ${body}`));
        response.writeHead(200, { 'Content-Type': 'text/html' }).end(answer);
        return true;
      });
    }
    const app = await startApplication({
      services: [{ id: `${type}-00000a`, type, url: provider.url }],
      serviceUrls: { [type]: provider.url },
      isAttached: false,
    });
    onTestFinished(app.stop);
    // Running out of time is swallowed here, so that the comparison below shows which posts did
    // arrive.
    await until(() => posted.length === 2, 'the way back', 30_000).catch(() => {});
    assert.deepEqual(posted, ['/sign-in word=request', '/welcome word=response']);
  });
}
