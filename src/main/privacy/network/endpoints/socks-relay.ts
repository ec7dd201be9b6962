// A small HTTP proxy on this computer that passes everything on to a SOCKS5 proxy, with the profile's login.
import { createHash, timingSafeEqual } from 'node:crypto';
import { once } from 'node:events';
import {
  createServer,
  request as httpRequest,
  type IncomingHttpHeaders,
  type IncomingMessage,
  type ServerResponse,
  STATUS_CODES,
} from 'node:http';
import type { AddressInfo, Socket } from 'node:net';
import { type Duplex, pipeline } from 'node:stream';
import type { NameLookup } from '../../../../host/api';
import { APP_NAME } from '../../../../shared/base/identifiers';
import { createQuietLog } from '../../../base/limits/quiet-log';
import type { Logger } from '../../../base/logging/log';
import { parseHostPort, withoutBrackets } from '../profiles/address-forms';
import type { Upstream } from './endpoint-spec';
import { basicToken, LOCAL_HOST, type LocalProxy, makeLocalLogin } from './local-proxy';
import { createSocksUpstream, type UpstreamResult } from './socks-upstream';

export type SocksRelayOptions = {
  upstream: Upstream;
  lookup?: NameLookup | undefined;
  log: Logger;
  /** Told of changes in the health of the SOCKS5 proxy. */
  onUpstreamResult?: (result: UpstreamResult) => void;
  connectTimeoutMs?: number;
  maxConnections?: number;
  now?: () => number;
};
export type RelayHandle = LocalProxy & { close(): Promise<void> };

const KEEP_ALIVE_AFTER_MS = 30_000;
const SERVER_LIMITS = { requestTimeout: 0, headersTimeout: 30_000, keepAliveTimeout: 5_000 };
const HOP_BY_HOP = [
  'connection',
  'proxy-connection',
  'keep-alive',
  'proxy-authorization',
  'proxy-authenticate',
  'te',
  'trailer',
  'transfer-encoding',
  'upgrade',
];

const digest = (text: string) => createHash('sha256').update(text).digest();

function refuse(client: Duplex, status: 400 | 407 | 501 | 502 | 503) {
  const challenge = status === 407 ? `Proxy-Authenticate: Basic realm="${APP_NAME}"\r\n` : '';
  const head = `HTTP/1.1 ${status} ${STATUS_CODES[status]}\r\n${challenge}Connection: close\r\nContent-Length: 0\r\n\r\n`;
  if (client.writable) client.end(head, () => client.destroy());
  else client.destroy();
}

function cleanHeaders(headers: IncomingHttpHeaders): IncomingHttpHeaders {
  const named = (headers.connection ?? '').split(',').map((name) => name.trim().toLowerCase());
  const isPassedOn = (name: string) => !HOP_BY_HOP.includes(name) && !named.includes(name);
  return Object.fromEntries(Object.entries(headers).filter(([name, value]) => value !== undefined && isPassedOn(name)));
}

function join(one: Socket, other: Socket) {
  for (const [from, to] of [[one, other] as const, [other, one] as const]) {
    from.setNoDelay(true).setKeepAlive(true, KEEP_ALIVE_AFTER_MS);
    // After an orderly end, what is still under way must arrive: it is the tail of a download.
    from.once('close', () => (from.readableEnded ? to.destroySoon() : to.destroy()));
    from.pipe(to);
  }
}

export async function startSocksRelay(options: SocksRelayOptions): Promise<RelayHandle> {
  const { upstream, lookup, log, onUpstreamResult = () => {}, now = Date.now } = options;
  const { connectTimeoutMs = 15_000, maxConnections = 512 } = options;
  const quietLog = createQuietLog(log, now);
  const socks = createSocksUpstream({ upstream, lookup, connectTimeoutMs, onResult: onUpstreamResult, quietLog, now });
  const login = makeLocalLogin();
  const expected = digest(basicToken(login));
  const clients = new Set<Socket>();
  const remotes = new Set<Socket>();

  function authorized({ headers }: IncomingMessage): boolean {
    const token = /^\s*basic\s+([A-Za-z0-9+/=]+)\s*$/i.exec(headers['proxy-authorization'] ?? '')?.[1];
    return token !== undefined && timingSafeEqual(digest(token), expected);
  }

  function track(sockets: Set<Socket>, socket: Socket) {
    sockets.add(socket);
    socket.on('error', () => socket.destroy()).once('close', () => sockets.delete(socket));
  }

  /** Null also when nobody waits for it any more. */
  async function openUpstream(client: Socket, host: string, port: number): Promise<Socket | null> {
    const remote = await socks.open({ host, port });
    if (remote) track(remotes, remote);
    if (!client.destroyed) return remote;
    remote?.destroy();
    return null;
  }

  async function tunnel(request: IncomingMessage, head: Buffer) {
    const client = request.socket;
    if (!authorized(request)) return refuse(client, 407);
    const target = parseHostPort(request.url ?? '');
    if (!target) return refuse(client, 400);
    if (clients.size > maxConnections) return refuse(client, 503);
    const remote = await openUpstream(client, target.host, target.port);
    if (!remote) return refuse(client, 502);
    client.write('HTTP/1.1 200 Connection Established\r\n\r\n');
    if (head.length > 0) remote.write(head);
    join(client, remote);
  }

  async function forward(request: IncomingMessage, response: ServerResponse) {
    const { socket: client, method, url: address = '' } = request;
    if (!authorized(request)) return refuse(client, 407);
    const url = URL.canParse(address) ? new URL(address) : null;
    if (url?.protocol !== 'http:') return refuse(client, 400);
    const remote = await openUpstream(client, withoutBrackets(url.hostname), Number(url.port || 80));
    if (!remote) return void client.destroy(); // an answer of ours would pass for the site's own

    // A body of unknown length needs its framing again, whatever the method.
    const framing = request.headers['transfer-encoding'] && { 'transfer-encoding': 'chunked' };
    const headers = { ...cleanHeaders(request.headers), ...framing, connection: 'close' };
    const path = url.pathname + url.search;
    const onward = httpRequest({ createConnection: () => remote, method, path, headers, setHost: false });
    onward.on('error', () => client.destroy());
    onward.on('response', (answer) => {
      try {
        response.writeHead(answer.statusCode ?? 502, answer.statusMessage, cleanHeaders(answer.headers));
        pipeline(answer, response, () => {});
      } catch {
        client.destroy(); // Node reads heads that it refuses to write
      }
    });
    response.once('close', () => onward.destroy());
    request.pipe(onward);
  }

  const server = createServer(SERVER_LIMITS)
    .on('connection', (client) => track(clients, client))
    .on('connect', (request, _client, head) => void tunnel(request, head))
    .on('request', (request, response) => forward(request, response).catch(() => request.socket.destroy()))
    .on('upgrade', (_request, client) => refuse(client, 501))
    .on('clientError', (_error, client) => refuse(client, 400));
  await once(server.listen({ host: LOCAL_HOST, port: 0, exclusive: true }), 'listening');
  server.on('error', (err) => quietLog.warn('server', 'relay: server lokal galat', { err }));

  return Object.freeze({
    host: LOCAL_HOST,
    port: (server.address() as AddressInfo).port,
    ...login,
    close: () =>
      new Promise<void>((resolve) => {
        server.close(() => resolve());
        for (const socket of [...clients, ...remotes]) socket.destroy();
      }),
  });
}
