// A page that tries many ways to get a UDP packet out. Each way aims at a socket of its own.
import assert from 'node:assert/strict';
import { createSocket, type Socket } from 'node:dgram';
import { once } from 'node:events';
import { type AddressInfo, createServer } from 'node:net';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import { startMicrosocks } from '../../../testing/fixtures/network/real-proxies';
import { openView } from '../../../testing/host-contract/desk';
import { createContractDesk, type RealDesk, startRealDesk } from '../../../testing/host-contract/real-desk';
import type { Host, Page, Window } from '../../api';

/** `call` takes what it needs of a window at once, before anybody can set that window up. It answers after its offer. */
const TOOLS = `
  const udp = (port) => ({ iceServers: [
    { urls: 'stun:127.0.0.1:' + port },
    { urls: ['turn:127.0.0.1:' + port, 'turn:127.0.0.1:' + port + '?transport=udp'], username: 'a', credential: 'b' },
  ] });
  async function offer(connection) {
    (window.kept ??= []).push(connection);
    connection.createDataChannel('');
    await connection.setLocalDescription();
    return connection;
  }
  const call = ({ RTCPeerConnection }, port) => offer(new RTCPeerConnection(udp(port)));
  const addFrame = (parent, fields = {}) => parent.appendChild(Object.assign(document.createElement('iframe'), fields));
  const told = (port) => new Promise((done) => addEventListener('message', ({ data }) => data === port && done()));
  const calling = (port) => '/calling?' + port;`;
const CALLING = `<script>${TOOLS}
  const port = Number(location.search.slice(1) || name);
  (async () => {
    await call(window, port);
    (opener ?? parent).postMessage(port, '*');
  })();
</script>`;

/** A frame that was another site's becomes one of this page's own. */
const EMPTYING = `<body><script>${TOOLS}
  const port = Number(location.search.slice(1));
  const frame = addFrame(document.body, { src: location.origin.replace('127.0.0.1', 'localhost') });
  frame.onload = async () => {
    frame.onload = null;
    frame.src = 'about:blank';
    for (;;) {
      try { if (frame.contentWindow.location.href === 'about:blank') break; } catch {}
      await new Promise((done) => setTimeout(done));
    }
    await call(frame.contentWindow, port);
    parent.postMessage(port, '*');
  };
</script>`;

const WAYS: Record<string, string> = {
  'the page': 'await call(window, port)',
  'the old name': 'await offer(new webkitRTCPeerConnection(udp(port)))',
  'the prototype': 'await offer(new RTCPeerConnection.prototype.constructor(udp(port)))',
  'a later configuration': `const made = new RTCPeerConnection();
    made.setConfiguration({ ...udp(port), iceTransportPolicy: 'all' });
    await offer(made)`,
  'an address that changes when it is read again': `let reads = 0;
    const urls = [{ toString: () => 'turn:127.0.0.1:' + port + (isGuarded && reads++ === 0 ? '?transport=tcp' : '') }];
    await offer(new RTCPeerConnection({ iceServers: [{ urls, username: 'a', credential: 'b' }] }))`,
  'changed built-ins': `const own = addFrame(document.body).contentWindow;
    const [server] = udp(port).iceServers;
    own.RegExp.prototype.exec = own.Reflect.apply = () => [''];
    own.Array.prototype[Symbol.iterator] = function* () { yield this.length ? this[0] : server };
    Object.assign(own.Object.prototype, udp(port), { get: (target, key) => target[key] });
    await offer(new own.RTCPeerConnection({ iceServers: [server] }))`,
  'a made-up partner': `const [here, there] = [await offer(new RTCPeerConnection()), new RTCPeerConnection()];
    await there.setRemoteDescription(here.localDescription);
    await here.setRemoteDescription(await there.createAnswer());
    await here.addIceCandidate({ sdpMLineIndex: 0, candidate: 'candidate:1 1 udp 1 127.0.0.1 ' + port + ' typ host' })`,
  'an empty frame': 'addFrame(document.body); await call(window[length - 1], port)',
  'a frame that is still loading': `addFrame(document.body, { src: '/never' }); await call(window[length - 1], port)`,
  'a frame in a shadow tree': `const host = document.body.appendChild(document.createElement('div'));
    await call(addFrame(host.attachShadow({ mode: 'closed' })).contentWindow, port)`,
  'a frame of another site': 'addFrame(document.body, { src: otherSite + calling(port) }); await told(port)',
  'a sandboxed frame': `const srcdoc = await (await fetch(calling(port))).text();
    addFrame(document.body, { name: port, sandbox: 'allow-scripts', srcdoc });
    await told(port)`,
  'a popup': 'open(calling(port)); await told(port)',
  'a popup of another site': 'open(otherSite + calling(port)); await told(port)',
  'an empty popup': 'await call(open(), port)',
  'a popup that the document opens': `await call(document.open('', '', ''), port)`,
  'an empty frame in an empty popup': 'const popup = open(); addFrame(popup.document.body); await call(popup[0], port)',
  'a loading frame in an empty popup': `const popup = open();
    addFrame(popup.document.body, { src: '/never' });
    await call(popup[0], port)`,
  'a popup that the page made': `const page = (await (await fetch(calling(port))).text()).replace('name)', port + ')');
    open(URL.createObjectURL(new Blob([page], { type: 'text/html' })));
    await told(port)`,
  'an emptied frame inside a frame of another site': `addFrame(document.body, { src: otherSite + '/emptying?' + port });
    await told(port)`,
};

let desk: RealDesk;
let host: Host;
let end: () => Promise<unknown>;

beforeAll(async () => {
  desk = await startRealDesk(({ url = '' }, response) => {
    if (url.startsWith('/calling')) response.writeHead(200, { 'Content-Type': 'text/html' }).end(CALLING);
    if (url.startsWith('/emptying')) response.writeHead(200, { 'Content-Type': 'text/html' }).end(EMPTYING);
    return response.headersSent || url === '/never';
  });
  // A computer without a network has only this address, which the browser leaves out otherwise.
  ({ host, end } = await desk.start(undefined, { 'allow-loopback-in-peer-connection': undefined }));
});
afterAll(async () => {
  await end?.();
  await desk?.stop();
});

async function setup(partition: string, isGuarded: boolean) {
  const { page, close } = openView(createContractDesk(desk, host), partition);
  const sockets: Socket[] = [];
  const popups: Window[] = [];
  const leaks = new Set<string>();
  page.mayOpenWindow(() => ({ isAllowed: true, window: {} }));
  page.onWindowOpened(({ window }) => popups.push(window));
  onTestFinished(() => {
    for (const popup of popups) popup.destroy();
    close();
    for (const socket of sockets) socket.close();
  });
  if (isGuarded) page.setRtcAddressPolicy('disable_non_proxied_udp');
  await page.load(desk.sites.first);

  /** `way` is one of the names above, or code. */
  async function attempt(way: string, name = way) {
    const socket = createSocket('udp4').on('message', () => leaks.add(name));
    sockets.push(socket);
    await once(socket.bind(0, '127.0.0.1'), 'listening');
    const facts = JSON.stringify([socket.address().port, desk.sites.second, isGuarded]);
    await page.mainFrame!.run(`(async (port, otherSite, isGuarded) => { ${TOOLS}\n${WAYS[way] ?? way} })(...${facts})`);
  }
  return { page, leaks, attempt };
}

/** Who calls a relay server over TCP. When that call has arrived, packets of earlier calls would have too. */
async function callOverTcp(page: Page) {
  const server = createServer((socket) =>
    socket.on('error', () => {}).once('data', () => server.emit('called', socket.remoteAddress)),
  );
  await once(server.listen(0, '127.0.0.1'), 'listening');
  onTestFinished(() => void server.close());
  const urls = `turn:127.0.0.1:${(server.address() as AddressInfo).port}?transport=tcp`;
  const servers = JSON.stringify({ iceServers: [{ urls, username: 'a', credential: 'b' }] });
  const [[caller]] = await Promise.all([
    once(server, 'called'),
    page.mainFrame!.run(`{ ${TOOLS}\n offer(new RTCPeerConnection(${servers})).then(() => 0) }`),
  ]);
  return caller;
}

test('without the guard these ways get a packet out', async () => {
  const { leaks, attempt } = await setup('open', false);
  const ways = Object.keys(WAYS).filter((way) => way !== 'a made-up partner'); // that one needs a computer with a network
  for (const way of ways) await attempt(way);
  await expect.poll(() => ways.filter((way) => !leaks.has(way))).toEqual([]);
});

test('with it none does, and calls over TCP take the session’s route', async () => {
  const { page, leaks, attempt } = await setup('guarded', true);
  for (const way of Object.keys(WAYS)) await attempt(way);
  await attempt(`await new WebTransport('https://127.0.0.1:' + port).ready.catch(() => {})`, 'QUIC');
  const socks = await startMicrosocks({ login: null });
  onTestFinished(socks.stop);
  const proxyRules = `socks5://127.0.0.1:${socks.port}`;
  await page.session.setProxy({ mode: 'fixed_servers', proxyRules, proxyBypassRules: '<-loopback>' });
  assert.equal(await callOverTcp(page), socks.seenAs);
  assert.deepEqual([...leaks], []);
  assert.deepEqual(desk.errors, []);
});

test('it can be switched on and off while the page lives, and holds for that page alone', async () => {
  const { page, leaks, attempt } = await setup('switched', false);
  const other = await setup('other', false);
  page.setRtcAddressPolicy('disable_non_proxied_udp');
  await attempt('the page', 'on');
  await attempt('a frame of another site', 'on');
  await page.load(`${desk.sites.first}/again`);
  await attempt('a loading frame in an empty popup', 'on, next document');
  await other.attempt('the page');
  await expect.poll(() => other.leaks.size).toBe(1);
  page.setRtcAddressPolicy('default');
  await page.load(`${desk.sites.first}/next`);
  await attempt('the page', 'off');
  await expect.poll(() => [...leaks]).toEqual(['off']);
});
