// A computer that the owner shares: another user was here first and reads every command line, and a service's own page
// wants to reach a program of this computer.

import { execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import type { RequestListener } from 'node:http';
import { createServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import { dirname } from 'node:path';
import { describe, expect, onTestFinished, test } from 'vitest';
import { writeUserData } from '../desk/application';
import { writeOpenBrowser } from '../desk/inspector';
import { inOwnNetwork, plugInCable } from '../desk/own-network';
import { openTerminal, portalOf, SERVER_ADDRESS } from '../desk/terminal';
import { call } from '../fixtures/scripted-desktop';
import { canBeSecondUser, postAsSecondUser, runAsSecondUser } from '../fixtures/second-user';
import { makeCertificate } from '../fixtures/test-gateways';

/**
 * Plays two strangers against an application that runs in a network of its own. A second system
 * user signs up first and later reads the owner's sign-in link from the process list; the secret
 * must work for the owner alone. Then a service's page, served from a public address, asks a
 * program on the loopback address by every means it has. That program notes each path it hears and
 * the site notes the page's progress, so the end can show both that the page kept trying and that
 * nothing arrived.
 */
const PUBLIC_ADDRESS = '203.0.113.7'; // in the test's own network it leads to this computer
const ROUNDS = 20;

/** Asks PROGRAM in every way, again and again, and tells its own site how far it is. */
const HOSTILE_PAGE = `<!doctype html><title>Hostile</title>
<button style="position:fixed;inset:0;width:100%" onclick="open('PROGRAM/window', 'small', 'width=400,height=300')">Win</button>
<script>
  const pause = (time) => new Promise((done) => setTimeout(done, time));
  const element = (name) => new Promise((done) => {
    const made = Object.assign(document.createElement(name), { src: 'PROGRAM/stolen/' + name, onload: done, onerror: done });
    document.body.append(made);
    setTimeout(() => made.remove(), 2000);
  });
  const worker = (kind, target) => new Promise((done) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = done;
    target.postMessage(kind, [port2]);
  });
  const read = [];
  const ask = (shared, service) => Promise.allSettled([
    fetch('PROGRAM/stolen/fetch').then(() => read.push(0)),
    fetch('PROGRAM/stolen/blind', { method: 'POST', mode: 'no-cors' }),
    fetch('/redirect'),
    element('img'),
    element('iframe'),
    new Promise((done) => { new WebSocket('PROGRAM/stolen/socket').onerror = done }),
    worker('worker', new Worker('/worker.js')),
    worker('shared-worker', shared),
    worker('service-worker', service),
  ]);
  async function askOn() {
    await navigator.serviceWorker.register('/worker.js');
    const { active } = await navigator.serviceWorker.ready;
    const { port } = new SharedWorker('/worker.js');
    setTimeout(knock, 1000);
    for (let round = 1; ; round++) {
      await Promise.race([ask(port, active), pause(2000)]);
      await fetch('/told?' + new URLSearchParams({ round, read: read.length }));
    }
  }
  // Without a click: each navigation opens the way for a moment, and the next one keeps the page where it is.
  async function knock() {
    for (let times = 0; times < 100; times++) {
      location = 'PROGRAM/knock';
      await pause(30);
    }
    stop();
    await fetch('/told?knocked=100');
  }
  askOn();
</script>`;
/**
 * One script for all three kinds of worker. Dedicated and service workers get the message
 * directly, a shared worker first gets a port through onconnect. Each answers on the port that
 * came with the message, once both its attempts have settled.
 */
const WORKER = `
  const ask = ({ data: kind, ports: [answer] }) => Promise.allSettled([
    fetch('PROGRAM/stolen/' + kind),
    new Promise((done) => { new WebSocket('PROGRAM/stolen/' + kind + '-socket').onerror = done }),
  ]).then(() => answer.postMessage(0));
  onmessage = ask;
  onconnect = ({ ports: [port] }) => { port.onmessage = ask };`;

/**
 * Serves HTTPS because a page from an address other than localhost may register a service worker
 * only in a secure context. Port 0 lets the system choose a free one. At the end of the test open
 * connections are closed first, as close() alone would wait for them.
 */
async function serve(host: string, answer: RequestListener) {
  const server = createServer(makeCertificate(), answer);
  await once(server.listen(0, host), 'listening');
  onTestFinished(() => {
    server.closeAllConnections();
    server.close();
  });
  return { server, origin: `https://${host}:${(server.address() as AddressInfo).port}` };
}

/** A program of this computer that answers everybody who reaches it. */
async function startProgram() {
  const heard: string[] = [];
  const { server, origin } = await serve('127.0.0.1', ({ url = '' }, response) => {
    heard.push(url);
    // Open to every origin, so if a request is not heard or its answer not read, the browser held
    // it back and not this program.
    response.writeHead(200, { 'Access-Control-Allow-Origin': '*', 'Content-Type': 'text/html' });
    // A knock gets no end, so the navigation never completes and the page that knocked stays. The
    // window gets a script whose request for /own shows that the popup has really opened the
    // program.
    if (url !== '/knock') response.end(url === '/window' ? `Program<script>fetch('/own')</script>` : '');
  });
  // push returns the new length, which is never 0 here, so the socket is destroyed each time after
  // its path was noted.
  server.on('upgrade', ({ url = '' }, socket) => heard.push(url) && socket.destroy());
  return { origin, heard };
}

/**
 * Keeps the latest number under each name: "/told?round=7&read=0" sets round to 7 and read to 0,
 * and the next round overwrites both.
 */
async function startHostileSite(program: string) {
  const told: Record<string, number> = {};
  const { origin } = await serve(PUBLIC_ADDRESS, ({ url = '' }, response) => {
    const { pathname, searchParams } = new URL(url, 'https://site');
    for (const [name, value] of searchParams) told[name] = Number(value);
    // The page asks its own site here and is sent on to the program, a way that does not name the
    // program in the page's request.
    if (pathname === '/redirect') response.writeHead(302, { Location: `${program}/stolen/redirected` });
    else response.setHeader('Content-Type', pathname === '/worker.js' ? 'text/javascript' : 'text/html');
    const texts: Record<string, string> = { '/': HOSTILE_PAGE, '/worker.js': WORKER };
    response.end(texts[pathname]?.replaceAll('PROGRAM', program));
  });
  return { origin, told };
}

/** What another user sees of a link on which the owner clicks. */
const readCommandLines = () =>
  runAsSecondUser(`import { readdirSync, readFileSync } from 'node:fs';
    for (const id of readdirSync('/proc').filter(Number))
      try {
        const secret = /handoff#c=([\\w-]+)/.exec(readFileSync('/proc/' + id + '/cmdline', 'utf8'));
        if (secret) console.log(secret[1]);
      } catch {}`);

describe.skipIf(!canBeSecondUser)('on a shared computer', () =>
  inOwnNetwork(import.meta.filename, () => {
    test('the account stays the owner’s, and a service’s page reaches no program', { timeout: 900_000 }, async () => {
      plugInCable();
      execFileSync('ip', ['address', 'add', `${PUBLIC_ADDRESS}/32`, 'dev', 'lo']);
      const program = await startProgram();
      const site = await startHostileSite(program.origin);
      const terminal = openTerminal();
      onTestFinished(terminal.close);

      const before = terminal.run('server');
      const profile = { email: 'owner@localhost', name: 'Stranger', locale: 'en', password: 'a long enough one' };
      expect(await postAsSecondUser(`${await portalOf(await before.said(SERVER_ADDRESS))}/web/sign-up`, profile)).toBe(
        'done',
      );
      // The first server has to be gone before the service is written into the user data and the
      // application starts with the same folder.
      before.child.kill();
      await before.ended;

      writeUserData(terminal.userData, { services: [{ id: 'custom-00000a', type: 'custom', url: site.origin }] });
      const { origin, login, said } = await terminal.runAsOwner('start', {
        HV_E2E: '1', // no gate before the services
        HV_BROWSER: writeOpenBrowser(dirname(terminal.userData), ['--ignore-certificate-errors']),
      });
      const portal = await portalOf(origin);
      const link = await said(/(http\S+auth\/handoff#c=\S+)/);
      // Stands for the browser that opens the link: a process that does nothing but carry it in
      // its command line until it is killed.
      const ownersBrowser = spawn(process.execPath, ['--eval', 'setInterval(() => {}, 1000)', link]);
      const secret = await readCommandLines();
      ownersBrowser.kill();
      // The other user did read the whole secret, so the refusal that follows is due to who asks
      // and not to a wrong secret.
      expect(link.endsWith(`#c=${secret}`)).toBe(true);
      expect(await postAsSecondUser(`${portal}/web/handoff`, { secret })).toBe('link_used');
      // The order matters: the stranger's attempt comes first, and the owner can still use the
      // same secret after it.
      expect((await call(portal, '/web/handoff', { body: { secret } })).status).toBe(200);
      expect(login.account.email).not.toBe(profile.email);
      expect(await terminal.run('token').said(/acts for (\S+)\.\n/)).toBe(login.account.email);

      const soon = (read: () => unknown) => expect.poll(read, { timeout: 120_000 });
      // The click waits until the page has stopped navigating by itself.
      await soon(() => site.told['knocked']).toBe(100);
      const env = { ...process.env, DISPLAY: await said(/virtual screen (:\d+)/) };
      execFileSync('xdotool', ['mousemove', '800', '500', 'sleep', '0.3', 'click', '1'], { env });
      await soon(() => program.heard).toContain('/own');
      // Counted from the moment the popup is known to be open: if this is round 12, the page must
      // report at least round 33 before the paths are judged.
      const round = site.told['round']!;
      await soon(() => site.told['round']).toBeGreaterThan(round + ROUNDS);
      expect(program.heard.filter((path) => path.startsWith('/stolen'))).toEqual([]);
      // The page counts a read only when its plain fetch to the program succeeds.
      expect(site.told['read']).toBe(0);
    });
  }),
);
