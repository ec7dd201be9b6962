// Somebody signs in with their phone's camera, so the page learns it without a touch; then the power fails.
import { setTimeout as pause } from 'node:timers/promises';
import { expect, onTestFinished, test } from 'vitest';
import { startApplication } from '../desk/application';
import { until } from '../desk/private-desktop';
import { startSite } from '../fixtures/test-sites';

const ROUNDS = Number(process.env['HV_SOAK_ROUNDS'] ?? 10);
const SOON_MS = 8_000;

const PAGE = `<script>
  const asking = setInterval(async () => {
    const answer = await fetch('/scanned');
    if (answer.status !== 200) return;
    clearInterval(asking);
    document.cookie = (await answer.text()) || 'theme=dark';
    fetch('/chats');
  }, 1000);
</script>`;

/** The site itself sets the cookie, or leaves that to its script. */
async function startScannedSite(kind: 'site' | 'script') {
  const site = await startSite(kind, PAGE);
  const state = { signIn: '' };
  site.answerWith(({ url }, response) => {
    if (url !== '/scanned' && url !== '/chats') return false;
    if (url === '/chats') response.writeHead(204).end();
    else if (!state.signIn) response.writeHead(204, { 'Set-Cookie': 'sid=guest' }).end();
    else if (kind === 'script') response.end(state.signIn);
    else response.writeHead(200, { 'Set-Cookie': `${state.signIn}; HttpOnly` }).end();
    return true;
  });
  return { ...site, state };
}

test('a sign-in by camera outlasts a kill a few seconds later', { timeout: 3_600_000 }, async () => {
  const sites = await Promise.all([startScannedSite('site'), startScannedSite('script')]);
  for (const { stop } of sites) onTestFinished(stop);
  const services = sites.map(({ url }, at) => ({ id: `custom-00000${at}`, type: 'custom', url }));
  const app = await startApplication({ services, isAttached: false });
  onTestFinished(app.stop);
  for (let round = 1; round <= ROUNDS; round++) {
    const visits = () => sites.every(({ loads }) => loads.length >= round);
    await until(visits, 'both pages', 60_000);
    await pause(5_000 + Math.random() * 30_000);
    for (const { state } of sites) state.signIn = `sid=${round}`;
    await pause(SOON_MS);
    await app.kill();
    for (const { state } of sites) state.signIn = '';
    await app.start();
    await until(() => sites.every(({ loads }) => loads.length > round), 'the next visit', 60_000);
    const kept = sites.map(({ cookies }) => cookies[round]?.includes(`sid=${round}`));
    console.log(`round ${round}: ${kept}`);
    expect.soft(kept).toEqual([true, true]);
  }
});
