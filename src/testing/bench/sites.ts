// Pages to measure with. Each is a site of its own, since every address of the loopback network counts as another one.
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { WebSocketServer } from 'ws';

const MESSAGES_A_SECOND = 50;

const STILL = `<!doctype html><title>Chat</title><h1>Hello</h1>
<script>requestAnimationFrame(() => requestAnimationFrame(() => fetch('/painted')))</script>`;
/** A large document, an animation, and messages from a socket that change the document. */
const BUSY = `<!doctype html><title>Chat</title>
<style>@keyframes turn { to { rotate: 1turn } } i { display: block; width: 40px; height: 40px; background: teal; animation: turn 1s linear infinite }</style>
<i></i><ul>${'<li><b>Somebody</b> <span>has written a message</span> <time>12:00</time></li>'.repeat(3_000)}</ul>
<script>
  const lines = document.querySelectorAll('span');
  let count = 0;
  new WebSocket('ws://' + location.host).onmessage = ({ data }) => {
    lines[count++ % 20].textContent = data;
    if (count % ${MESSAGES_A_SECOND} === 0) fetch('/heard');
  };
</script>`;

export type PageKind = 'still' | 'busy';
export type Site = Awaited<ReturnType<typeof startMeasuredSite>>;

export async function startMeasuredSite(kind: PageKind, index: number) {
  const lastAskedAt = new Map<string, number>();
  const server = createServer(({ url = '' }, response) => {
    lastAskedAt.set(url, performance.now());
    if (url !== '/') return response.writeHead(204).end();
    return response.writeHead(200, { 'Content-Type': 'text/html' }).end(kind === 'busy' ? BUSY : STILL);
  });
  const sockets = new WebSocketServer({ server });
  const timer = setInterval(() => {
    for (const socket of sockets.clients) socket.send(`A message at ${Date.now()}`);
  }, 1_000 / MESSAGES_A_SECOND);
  const address = `127.0.0.${index + 2}`;
  await once(server.listen(0, address), 'listening');
  return {
    url: `http://${address}:${(server.address() as AddressInfo).port}/`,
    /** When a page last loaded, was painted, or had taken a second's messages; 0 for never. */
    lastAt: (path: '/' | '/painted' | '/heard') => lastAskedAt.get(path) ?? 0,
    stop() {
      clearInterval(timer);
      for (const socket of sockets.clients) socket.terminate();
      server.closeAllConnections();
      server.close();
    },
  };
}

export const toServices = (sites: readonly Site[]) =>
  sites.map(({ url }, index) => ({ id: `custom-00000${index.toString(16)}`, type: 'custom', url }));
