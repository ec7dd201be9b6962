// The server of the page in `site`, which tells what its browser does.
import { readFile } from 'node:fs/promises';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { extname, join } from 'node:path';
import { buffer, json, text } from 'node:stream/consumers';
import { gzipSync } from 'node:zlib';
import { WebSocketServer } from 'ws';

export type Answers = Record<string, string>;
export type Hands = (...words: Array<string | number>) => Promise<unknown>;
type Route = (request: IncomingMessage, response: ServerResponse, url: URL) => unknown;

const TYPES: Record<string, string> = {
  '.js': 'text/javascript',
  '.mjs': 'text/javascript',
  '.pdf': 'application/pdf',
  '.wasm': 'application/wasm',
};
const HTML = { 'Content-Type': 'text/html' };
/** Of the connection, by chance, or by the order in which the probes run. */
const UNTOLD = /^(connection|cookie|sec-websocket-key)$/;

/**
 * Sorted, and without the headers in `UNTOLD`, so that two requests which differ only in header
 * order or in a random key give the same text.
 */
function describe({ method, headers }: IncomingMessage) {
  const told = Object.entries(headers).filter(([name]) => !UNTOLD.test(name));
  return { method, ...Object.fromEntries(told.sort()) };
}

export async function startProbeSite(hands: Hands) {
  // Does nothing until `visit` puts its own resolver here. There is one place for it, so visits
  // must follow one another.
  let takeAnswers = (_answers: Answers) => {};
  // Counts only the requests for `/cached` that reach the server; an answer from the browser's
  // cache leaves it as it is.
  let cachedCount = 0;

  const routes: Record<string, Route> = {
    '/': (request, response) =>
      response.writeHead(200, HTML).end(`<!doctype html><title>Probes</title>
<textarea style="position:fixed;inset:0;width:100%;height:100%"></textarea>
<script id="request" type="application/json">${JSON.stringify(describe(request))}</script>
<script type="module" src="/main.js"></script>`),
    '/self': (_, response) => response.writeHead(200, HTML).end('<!doctype html><script src="/self.js"></script>'),
    '/request': async (request, response) =>
      response.end(JSON.stringify({ ...describe(request), bytes: (await buffer(request)).length })),
    '/redirect': (_, response, url) => response.writeHead(307, { Location: url.searchParams.get('to')! }).end(),
    '/packed': (_, response) => response.writeHead(200, { 'Content-Encoding': 'gzip' }).end(gzipSync('unpacked')),
    '/cut': (_, response) => response.write('half', () => response.destroy()),
    '/cached': (_, response) => response.writeHead(200, { 'Cache-Control': 'max-age=3600' }).end(`${++cachedCount}`),
    '/events': (_, response) => response.writeHead(200, { 'Content-Type': 'text/event-stream' }).write('data: 1\n\n'),
    async '/hands'(request, response) {
      // The response waits until the hands have finished, so the page's `fetch` settles only after
      // the click or key was made.
      await hands(...((await json(request)) as string[]));
      response.end();
    },
    async '/answers'(request, response) {
      // Each site listens on a port of its own, and addresses in the answers contain it. With
      // `:PORT` in its place the answers of two sites can be compared.
      takeAnswers(JSON.parse((await text(request)).replaceAll(`:${port}`, ':PORT')));
      response.end();
    },
  };

  const sendFile: Route = async (_, response, { pathname }) => {
    // `/main.js` is read from `site/main.js`, and `/library/pdfjs-dist/build/pdf.min.mjs` from
    // `pdfjs-dist` in `node_modules`.
    const file = join(
      import.meta.dirname,
      pathname.replace(/^\/(library\/)?/, (_, is) => (is ? '../../../node_modules/' : 'site/')),
    );
    // A file that cannot be read becomes null, which gives a 404 with an empty body instead of a
    // rejected promise.
    const body = await readFile(file).catch(() => null);
    response.writeHead(body ? 200 : 404, { 'Content-Type': TYPES[extname(file)] ?? 'text/plain' }).end(body);
  };

  const server = createServer((request, response) => {
    const url = new URL(request.url ?? '', 'http://localhost');
    // Isolated, as SQLite needs it for its shared memory, and open to the other site.
    response.setHeader('Cross-Origin-Opener-Policy', 'same-origin');
    // Under this policy a page may load from another site only what allows it, hence the
    // `cross-origin` header on the same answers.
    response.setHeader('Cross-Origin-Embedder-Policy', 'require-corp');
    response.setHeader('Cross-Origin-Resource-Policy', 'cross-origin');
    for (const what of ['Origin', 'Methods', 'Headers']) response.setHeader(`Access-Control-Allow-${what}`, '*');
    // Routes match the exact path, whatever the method. The browser's `OPTIONS` question before a
    // `PUT` therefore gets an ordinary answer with the headers above, which lets the `PUT` follow.
    (routes[url.pathname] ?? sendFile)(request, response, url);
  });
  new WebSocketServer({ server }).on('connection', (socket, request) => {
    socket.on('error', () => {}); // the browser has ended
    socket.send(JSON.stringify(describe(request)));
  });
  // Port 0 lets the system choose a free one, so several sites can run side by side.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const { port } = server.address() as AddressInfo;

  return {
    url: `http://localhost:${port}/`,
    /** What the page answers once `open` has made a browser show it. */
    async visit(open: () => unknown): Promise<Answers> {
      // Set before `open` runs, or a page that answers quickly would be missed.
      const answers = new Promise<Answers>((resolve) => {
        takeAnswers = resolve;
      });
      await open();
      return answers;
    },
    stop() {
      // The event stream never ends by itself, and `close` alone would leave the server waiting
      // for it.
      server.closeAllConnections();
      server.close();
    },
  };
}
