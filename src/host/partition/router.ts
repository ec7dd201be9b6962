// The browser's only proxy (HTTP). Every storage partition has a login of its own, and the login decides the route.
// Whoever has none gets 407 and no byte leaves, which also holds back the browser's own background traffic.
import { randomBytes, timingSafeEqual } from 'node:crypto';
import { createServer, request as httpRequest, type IncomingMessage, type ServerResponse } from 'node:http';
import { request as httpsRequest } from 'node:https';
import type { AddressInfo } from 'node:net';
import type { Duplex } from 'node:stream';
import type { Login } from '../api';
import { expectedServer, trustedAuthorities } from './authorities';
import type { Lane } from './lane';
import { type ProxyServer, targetOf, type WayTarget } from './proxy-rules';
import { RouteError } from './route-error';
import { LOGIN_ADDRESS } from './router-login';
import { asksForBasicLogin, basicLogin, toProxyError, withProxyLogin } from './tunnel';

/** A host that exists only here: its pages are served without a login, from memory or the host's own folder. */
export type MadeUpSite = {
  host: string;
  read(path: string): { type: string; body: Uint8Array } | null;
};

const REALM = 'Basic realm="halvana"';
const MAX_HEADER_BYTES = 256 * 1024; // what the browser itself accepts
const HOP_HEADERS = new Set([
  'connection',
  'keep-alive',
  'proxy-connection',
  'proxy-authorization',
  'proxy-authenticate',
  'upgrade',
]);

export function createRouter({ site }: { site: MadeUpSite }) {
  const lanes = new Map<string, { lane: Lane; password: Buffer }>();
  const server = createServer({ maxHeaderSize: MAX_HEADER_BYTES, requestTimeout: 0, keepAliveTimeout: 0 });

  function findLane(header: string | undefined): Lane | null {
    const [, encoded = ''] = header?.match(/^basic (\S+)$/i) ?? [];
    const [, user = '', password = ''] =
      Buffer.from(encoded, 'base64')
        .toString()
        .match(/^([^:]*):(.*)$/s) ?? [];
    const entry = lanes.get(user);
    const given = Buffer.from(password);
    return entry && given.length === entry.password.length && timingSafeEqual(given, entry.password)
      ? entry.lane
      : null;
  }

  async function tunnel(request: IncomingMessage, client: Duplex, head: Buffer) {
    client.on('error', () => client.destroy());
    const lane = findLane(request.headers['proxy-authorization']);
    if (!lane) {
      client.end(
        `HTTP/1.1 407 Login needed\r\nProxy-Authenticate: ${REALM}\r\nContent-Length: 0\r\nConnection: close\r\n\r\n`,
      );
      return;
    }
    lane.hold(client);
    const target = parseTunnelTarget(request.url ?? '');
    if (!target) return void client.end('HTTP/1.1 400 Bad address\r\nConnection: close\r\n\r\n');
    try {
      const remote = await lane.open(target);
      if (client.destroyed) return void remote.destroy();
      // An orderly end lets the other side send what is still under way.
      remote.once('close', (hadError: boolean) => (hadError ? client.destroy() : client.end()));
      client.once('close', (hadError: boolean) => (hadError ? remote.destroy() : remote.end()));
      remote.on('error', () => {});
      client.write('HTTP/1.1 200 Connected\r\n\r\n');
      if (head.length > 0) remote.write(head);
      client.pipe(remote);
      remote.pipe(client);
    } catch {
      // The lane remembers why; the browser only sees that there is no tunnel.
      client.end('HTTP/1.1 502 No connection\r\nContent-Length: 0\r\nConnection: close\r\n\r\n');
    }
  }

  async function forward(request: IncomingMessage, response: ServerResponse) {
    const address = request.url ?? '';
    if (!/^http:\/\/[^/]/i.test(address) || !URL.canParse(address)) return void response.writeHead(400).end();
    if (new URL(address).host === site.host) return serveSite(request, response);
    const lane = findLane(request.headers['proxy-authorization']);
    if (!lane) return void response.writeHead(407, { 'Proxy-Authenticate': REALM }).end();
    if (address === LOGIN_ADDRESS) return void response.writeHead(204).end();
    lane.hold(request.socket);
    const target = targetOf(address);
    try {
      const answer = await sendOn(lane, target, request, response);
      lane.noteSuccess(target);
      response.sendDate = false;
      response.writeHead(answer.statusCode ?? 502, answer.statusMessage, endToEndHeaders(answer.rawHeaders));
      answer.on('error', () => response.destroy()); // a cut answer must look cut, not complete
      answer.pipe(response);
    } catch (error) {
      lane.noteFailure(target, error);
      // An error page of ours would count as the site's answer; a closed connection is a failed load.
      request.socket.destroy();
    }
  }

  function serveSite(request: IncomingMessage, response: ServerResponse) {
    const file = site.read(new URL(request.url ?? '').pathname);
    if (!file) return void response.writeHead(404).end();
    response.writeHead(200, { 'Content-Type': file.type, 'Content-Length': file.body.length }).end(file.body);
  }

  server.on('connection', (socket) => socket.unref());
  server.on('connect', (request, client, head) => void tunnel(request, client, head));
  server.on('request', (request, response) => void forward(request, response));

  return Object.freeze({
    async start() {
      await new Promise<void>((resolve, reject) => {
        server.once('error', reject);
        server.listen(0, '127.0.0.1', resolve);
      });
      server.unref();
    },
    get port() {
      return (server.address() as AddressInfo | null)?.port ?? 0;
    },
    /** The login that leads to this lane, new at each start. */
    register(lane: Lane): Login {
      const login = { user: randomBytes(8).toString('hex'), password: randomBytes(24).toString('hex') };
      lanes.set(login.user, { lane, password: Buffer.from(login.password) });
      return login;
    },
    stop() {
      for (const { lane } of lanes.values()) lane.closeConnections();
      server.close();
      server.closeAllConnections();
    },
  });
}

// One plain request. A proxy of the web's own kind gets it whole; everywhere else it goes to the site itself.
async function sendOn(lane: Lane, target: WayTarget, request: IncomingMessage, response: ServerResponse) {
  const isCurrent = lane.watchRoute();
  const way = await lane.decide(target);
  if (way.kind === 'proxy' && way.scheme !== 'socks5') {
    return withProxyLogin(way, lane.logins, (login) => {
      if (!isCurrent()) throw new RouteError('ERR_NETWORK_CHANGED');
      return sendThrough(way, login, lane, request, response);
    });
  }
  const socket = await lane.open(target);
  const [, path = ''] = request.url?.match(/^http:\/\/[^/?]+(.*)$/i) ?? [];
  const onward = httpRequest({
    createConnection: () => socket,
    method: request.method,
    path: path.startsWith('/') ? path : `/${path}`,
    headers: endToEndHeaders(request.rawHeaders) as never, // a flat list keeps order and spelling
    maxHeaderSize: MAX_HEADER_BYTES,
  });
  return exchange(request, response, onward);
}

async function sendThrough(
  server: ProxyServer,
  login: Login | null,
  lane: Lane,
  request: IncomingMessage,
  response: ServerResponse,
) {
  const headers = endToEndHeaders(request.rawHeaders);
  if (login) headers.push('Proxy-Authorization', basicLogin(login));
  const onward = (server.scheme === 'https' ? httpsRequest : httpRequest)({
    ...expectedServer(server.host),
    ...(server.scheme === 'https' && { secureContext: trustedAuthorities() }),
    port: server.port,
    method: request.method,
    path: request.url,
    headers: headers as never,
    agent: false,
    maxHeaderSize: MAX_HEADER_BYTES,
  });
  onward.on('socket', (socket) => lane.hold(socket).unref());
  const answer = await exchange(request, response, onward).catch((error) => {
    throw toProxyError(error);
  });
  if (answer.statusCode !== 407) return answer;
  answer.destroy();
  if (!asksForBasicLogin(answer.headers['proxy-authenticate'])) throw new RouteError('ERR_PROXY_AUTH_UNSUPPORTED');
  if (hasBody(request)) {
    // The body has gone and cannot be sent again; the login is remembered for the browser's next try.
    await lane.logins.ask(server, true);
    throw new RouteError('ERR_PROXY_AUTH_REQUESTED');
  }
  return 'login_needed' as const;
}

function exchange(
  request: IncomingMessage,
  response: ServerResponse,
  onward: ReturnType<typeof httpRequest>,
): Promise<IncomingMessage> {
  return new Promise((resolve, reject) => {
    onward.once('response', resolve);
    onward.on('error', reject);
    response.once('close', () => onward.destroy()); // answered, or the browser has given up
    if (hasBody(request)) request.pipe(onward);
    else onward.end();
  });
}

const hasBody = ({ headers }: IncomingMessage) =>
  headers['transfer-encoding'] !== undefined || Number(headers['content-length'] ?? 0) > 0;

function endToEndHeaders(raw: readonly string[]): string[] {
  return raw.flatMap((text, index) => {
    const isDropped =
      index % 2 === 0 ? HOP_HEADERS.has(text.toLowerCase()) : HOP_HEADERS.has(raw[index - 1]!.toLowerCase());
    return isDropped ? [] : [text];
  });
}

function parseTunnelTarget(text: string): WayTarget | null {
  const [, host, port] = text.match(/^(\[[0-9a-f:.]+\]|[^:/@\s]+):(\d{1,5})$/i) ?? [];
  if (!host || !port || Number(port) > 65535 || Number(port) === 0) return null;
  // The address itself is not shown to a proxy, only its port tells whether it is encrypted.
  return {
    scheme: port === '80' ? 'http' : 'https',
    host: host.replace(/^\[|\]$/g, '').toLowerCase(),
    port: Number(port),
  };
}
