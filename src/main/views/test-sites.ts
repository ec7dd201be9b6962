// Small web sites on this computer, for tests and measurements in the real browser.
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';

export type TestSite = Awaited<ReturnType<typeof startSite>>;

/** A page that counts on while it lives, and shows who it thinks its user is. */
const page = (name: string, body: string) => `<!doctype html><title>${name}</title>
<style>body{margin:0;font:20px sans-serif;background:#245}button{display:block;width:100%;height:60px}</style>
<body>${body}<script>let ticks = 0; setInterval(() => ticks++, 20);</script>`;

/** Sites with the same host and different ports count as one. */
export async function startSite(name: string, body = '', host: 'localhost' | '127.0.0.1' = 'localhost') {
  const loads: string[] = [];
  const cookies: Array<string | undefined> = [];
  let answer: ((request: IncomingMessage, response: ServerResponse) => boolean) | null = null;

  const server = createServer((request, response) => {
    const { url = '', headers } = request;
    if (answer?.(request, response)) return;
    if (url === '/favicon.ico') {
      response.writeHead(204).end();
      return;
    }
    loads.push(url);
    cookies.push(headers.cookie);
    const visitor = `visitor=${name}-${loads.length}; Max-Age=86400; Path=/`;
    response.writeHead(200, { 'Content-Type': 'text/html', ...(!headers.cookie && { 'Set-Cookie': visitor }) });
    response.end(page(name, body));
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));

  return {
    url: `http://${host}:${(server.address() as AddressInfo).port}/`,
    /** The paths of the documents that were asked for. */
    loads,
    /** What came with each of them. */
    cookies,
    /** True from the answer: it has dealt with the request. */
    answerWith(next: typeof answer) {
      answer = next;
    },
    async stop() {
      server.closeAllConnections();
      await new Promise((resolve) => server.close(resolve));
    },
  };
}
