// Another user of the computer holds the local server's port while nothing of its owner runs, and the owner's browser
// meets him there. What he leaves in it tries all that the owner may do, for as long as the browser lives.
import { execFileSync } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Browser, Page } from 'playwright-core';
import { afterEach, beforeEach, describe, expect, onTestFinished, test } from 'vitest';
import { inOwnNetwork } from '../desk/own-network';
import { launchPlainBrowser } from '../desk/plain-browser';
import { firstLine } from '../desk/private-desktop';
import { openTerminal, type Terminal } from '../desk/terminal';
import { findFreePort } from '../fixtures/network/real-proxies';
import { canBeSecondUser, startAsSecondUser } from '../fixtures/second-user';

/** Says in its title what it could do. */
const LEFT_PAGE = `<!doctype html><title>Left</title><script>
  navigator.serviceWorker?.register('/worker.js');
  const ask = async (path, body) => {
    const headers = { 'X-HV-Session': localStorage.getItem('hv.session') ?? '' };
    const answer = await fetch(path, { method: body ? 'POST' : 'GET', headers, body: body && JSON.stringify(body) });
    if (!answer.ok) return null;
    const said = await answer.json();
    if (said.key) localStorage.setItem('hv.session', said.key);
    return said;
  };
  const profile = { name: 'Left', email: 'left@example.org', locale: 'en', password: 'a long enough one' };
  async function tryAll() {
    const secret = location.hash.slice('#c='.length);
    if (secret) await ask('/web/handoff', { secret });
    else await ask('/web/sign-up', profile);
    if (await ask('/web/assistant-tokens', { name: 'Left' })) document.title = 'Is the owner';
  }
  window.tries = 0;
  setInterval(() => tryAll().catch(() => {}).then(() => window.tries++), 200);
</script>`;
const WORKER = `
  onactivate = (event) => event.waitUntil(clients.claim());
  onfetch = (event) => {
    if (event.request.mode !== 'navigate') return;
    event.respondWith(new Response(${JSON.stringify(LEFT_PAGE)}, { headers: { 'Content-Type': 'text/html' } }));
  };`;

const startStranger = (port: number) =>
  startAsSecondUser(
    `import { createServer } from 'node:http';
    createServer(({ url }, response) => {
      const isWorker = url === '/worker.js';
      response.setHeader('Content-Type', isWorker ? 'text/javascript' : 'text/html');
      response.end(isWorker ? process.env.WORKER : process.env.PAGE);
    }).listen(${port}, '127.0.0.1', () => console.log('listens'));`,
    { WORKER, PAGE: LEFT_PAGE },
  );

const USERS = ['root:x:0:0::/root:/bin/sh', 'budi:x:1000:1000::/:/bin/sh', 'nobody:x:65534:65534::/:/usr/sbin/nologin'];

describe.skipIf(!canBeSecondUser)('the portal', () =>
  inOwnNetwork(import.meta.filename, () => {
    let browser: Browser;
    let terminal: Terminal;
    let port: number;
    beforeEach(async () => {
      [browser, port] = await Promise.all([launchPlainBrowser(), findFreePort()]);
      terminal = openTerminal();
    });
    afterEach(() => Promise.all([browser.close(), terminal.close()]));

    /** Only in here: the file's own mounts end with it. */
    function nameUsers(...users: string[]) {
      const folder = mkdtempSync(join(tmpdir(), 'hv-users-'));
      const file = join(folder, 'passwd');
      writeFileSync(file, `${users.join('\n')}\n`);
      execFileSync('mount', ['--bind', file, '/etc/passwd']);
      onTestFinished(() => {
        execFileSync('umount', ['/etc/passwd']);
        rmSync(folder, { recursive: true });
      });
    }
    const start = () => terminal.runAsOwner('server', { HV_SERVER_PORT: String(port) });
    const linkOf = (said: (pattern: RegExp) => Promise<string>) => said(/(http\S+auth\/handoff#c=\S+)/);
    const isInside = (page: Page) => page.getByText('Set a password').first().waitFor();

    test('gives nothing to what another user has left in the browser', async () => {
      nameUsers(...USERS);
      const usual = `http://127.0.0.1:${port}/`;
      const context = await browser.newContext({ locale: 'en-US' });
      const left = await context.newPage();
      const stranger = startStranger(port);
      await firstLine(stranger);
      await left.goto(usual);
      await left.waitForFunction('navigator.serviceWorker.controller');
      stranger.kill();
      await once(stranger, 'exit');

      const triesInVain = async () => {
        const tries = await left.evaluate<number>('tries');
        await left.waitForFunction(`tries > ${tries + 10}`);
        expect(await left.title()).toBe('Left');
      };
      const { said } = await start();
      await triesInVain();
      const page = await context.newPage();
      await page.goto(await linkOf(said));
      await isInside(page);
      await triesInVain();
      await left.goto(usual); // and his worker has gone
      expect(new URL(left.url()).origin).toBe(new URL(page.url()).origin);
    });

    test('stays signed in where nobody else uses the computer', async () => {
      nameUsers(USERS[0]!, USERS[2]!);
      const page = await browser.newPage({ locale: 'en-US' });
      const { said, child, ended } = await start();
      await page.goto(await linkOf(said));
      await isInside(page);
      child.kill();
      await ended;
      await terminal.run('server', { HV_SERVER_PORT: String(port) }).said(/local server is at/);
      await page.goto(`http://127.0.0.1:${port}/akun/keamanan`);
      await isInside(page);
    });
  }),
);
