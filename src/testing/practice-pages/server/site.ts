// Serves one practice page on this computer: its document, its files and its socket.
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { type WebSocket, WebSocketServer } from 'ws';
import type { PageKind } from '../model/frames';
import type { Setup } from '../model/setup';
import { bundleOf } from './bundle';

const SITES = {
  whatsapp: { title: 'WhatsApp', home: '/', documents: ['/', '/send', '/send/'] },
  telegram: { title: 'Telegram', home: '/k/', documents: ['/k/'] },
};
const CONTENT_POLICY =
  "default-src 'none'; script-src 'self'; style-src 'self'; img-src 'self' data:; connect-src 'self'; frame-ancestors 'none'";

export type SiteDeps = {
  kind: PageKind;
  /** Hears the path and query of each document, and answers how to build it. */
  onLoad: (path: string) => Setup;
  onSocket: (socket: WebSocket) => void;
};

export async function serveSite({ kind, onLoad, onSocket }: SiteDeps) {
  const { title, home, documents } = SITES[kind];

  async function answer({ url = '/' }: IncomingMessage, response: ServerResponse) {
    const [path = ''] = url.split('?');
    const send = (type: string, text: string) => {
      const headers = { 'Content-Security-Policy': CONTENT_POLICY, 'Cache-Control': 'no-store' };
      response.writeHead(200, { ...headers, 'Content-Type': `${type}; charset=utf-8` }).end(text);
    };
    if (documents.includes(path)) return send('text/html', writeDocument(title, onLoad(url)));
    const file = (await bundleOf(kind)).get(path.slice(1));
    if (file) return send(path.endsWith('.css') ? 'text/css' : 'text/javascript', file);
    response.writeHead(path === '/favicon.ico' ? 204 : 404).end();
  }

  const visitors = new Set<string | undefined>();
  const server = createServer((request, response) => void answer(request, response));
  server.on('connection', ({ remoteAddress }) => visitors.add(remoteAddress));
  await new Promise<void>((started) => server.listen(0, '127.0.0.1', started));
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const sockets = new WebSocketServer({
    server,
    // Only its own documents, under whatever name they were asked for.
    verifyClient: ({ origin, req }: { origin: string; req: IncomingMessage }) =>
      URL.parse(origin)?.host === req.headers.host,
  });
  sockets.on('connection', onSocket);

  return {
    url: origin + home,
    visitors,
    async stop() {
      for (const socket of sockets.clients) socket.terminate();
      server.closeAllConnections();
      await new Promise((stopped) => server.close(stopped));
    },
  };
}

const writeDocument = (title: string, setup: Setup) => `<!doctype html>
<html lang="${setup.language}" data-setup="${encodeURIComponent(JSON.stringify(setup))}">
<title>${title}</title>
<link rel="stylesheet" href="/style.css">
<body>
<script src="/spoil.js"></script>
<script src="/page.js"></script>`;
