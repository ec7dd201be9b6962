// The listening socket, on loopback only. Every request and every upgrade passes the same checks here, whether it comes
// in plain text or, from a program that must know whom it talks to, over TLS.
import type { KeyObject } from 'node:crypto';
import { once } from 'node:events';
import { createServer, type IncomingMessage, ServerResponse } from 'node:http';
import type { AddressInfo, Socket } from 'node:net';
import { getRequestListener } from '@hono/node-server';
import { Hono } from 'hono';
import { createEvent } from '../../shared/base/event';
import { HOUR_MS } from './clock';
import { createEntrance } from './entrance';
import { createMischief } from './mischief';
import { listenAtOwnAddress } from './own-address';
import { notFound, Refusal } from './refusal';
import type { NodeRequest } from './request-body';
import { endSilentConnections } from './silent-connections';
import { StartError } from './start-error';
import { checkVisitor, hostOf, isAtPortal } from './visitor-rules';

export type Routes = Hono<NodeRequest>;
/** Takes the socket over, or throws a `Refusal`. */
export type UpgradeHandler = (request: IncomingMessage, socket: Socket, head: Buffer) => void;
export type SeenRequest = { method: string; path: string; query: string; headers: IncomingMessage['headers'] };
export type FrontDoor = Awaited<ReturnType<typeof openFrontDoor>>;

const LOOPBACK = '127.0.0.1';
const HEADERS = { 'Cache-Control': 'no-store', 'X-Content-Type-Options': 'nosniff', 'Referrer-Policy': 'same-origin' };

export type FrontDoorDeps = {
  socket?: number | undefined;
  /** Other people use this computer, too: the portal gets an address that only this run has. */
  isShared?: boolean | undefined;
  /** Proves to programs that know its public half whom they talk to. */
  readKey: () => KeyObject;
  onError: (error: unknown) => void;
};

export async function openFrontDoor(wantedPort: number, { socket, isShared = false, readKey, onError }: FrontDoorDeps) {
  // Node would otherwise wake twice a minute to look for stalled requests.
  const server = createServer({ connectionsCheckingInterval: HOUR_MS, requestTimeout: 0 });
  endSilentConnections(server);
  const entrance = createEntrance(server, readKey);
  try {
    const place = socket === undefined ? { port: wantedPort, host: LOOPBACK } : { fd: socket };
    await once(entrance.listen(place), 'listening');
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException;
    const why = code === 'EADDRINUSE' ? 'is taken by another program' : `cannot be used (${code})`;
    throw new StartError(`Port ${wantedPort} ${why}. HV_SERVER_PORT names another one.`);
  }
  const { port } = entrance.address() as AddressInfo;
  const origin = `http://${LOOPBACK}:${port}`;
  const portalEntrance = isShared ? createEntrance(server, readKey) : null;
  const entrances = portalEntrance ? [entrance, portalEntrance] : [entrance];
  // Nobody is heard before this has ended: Node takes an address in numbers at once.
  const ownAddress =
    portalEntrance &&
    (await listenAtOwnAddress(portalEntrance, port).catch((error) => {
      onError(new Error(`The portal stays at ${origin}, where other users can come before it: ${error.message}`));
    }));
  const portal = ownAddress ? `http://${ownAddress}:${port}` : origin;
  const hosts = new Set([origin, portal].map(hostOf));
  const places = { origin, portal, hosts };
  const sockets = new Set<Socket>();
  const upgrades = new Map<string, UpgradeHandler>();
  const requested = createEvent<SeenRequest>(onError);
  const mischief = createMischief();
  let isClosed = false;

  function asRefusal(error: unknown) {
    if (error instanceof Refusal) return error;
    // Nobody waits any more for a request that the close has cut off, and the database closes under it.
    if (!isClosed) onError(error);
    return new Refusal(500, 'internal', 'Something went wrong in the server.');
  }

  const routes: Routes = new Hono();
  const answerWith = ({ body, status, headers }: Refusal) => new Response(body, { status, headers });
  routes.onError((error) => answerWith(asRefusal(error)));
  routes.notFound(() => answerWith(notFound()));
  // The desktop may run in the same process, and must find `Request` and `Response` as they were.
  const route = getRequestListener(routes.fetch, { overrideGlobalObjects: false });

  function admit(request: IncomingMessage, response: ServerResponse, serve: (path: string) => void) {
    const { method = '', url = '', headers } = request;
    const [path = '', query = ''] = url.split('?');
    try {
      const refusal = checkVisitor({ method, headers }, places);
      if (refusal) throw refusal;
      requested.emit({ method, path, query, headers });
      if (!mischief.intercept(path, request, response)) serve(path);
    } catch (error) {
      const refusal = asRefusal(error);
      response.writeHead(refusal.status, refusal.headers).end(refusal.body);
    }
  }

  for (const one of entrances) {
    one.on('connection', (socket) => {
      sockets.add(socket);
      socket.once('close', () => sockets.delete(socket));
    });
  }
  server.on('request', (request, response) => {
    for (const [name, value] of Object.entries(HEADERS)) response.setHeader(name, value);
    // Where no page of ours is, a browser drops what somebody else has left there, such as a worker.
    if (!isAtPortal(request.headers.host, places)) response.setHeader('Clear-Site-Data', '"storage"');
    admit(request, response, () => void route(request, response));
  });
  server.on('upgrade', (request, socket: Socket, head) => {
    socket.on('error', () => socket.destroy());
    const response = new ServerResponse(request);
    response.shouldKeepAlive = false;
    response.assignSocket(socket);
    response.once('finish', () => socket.destroySoon());
    admit(request, response, (path) => {
      const upgrade = upgrades.get(path);
      if (!upgrade) throw notFound();
      upgrade(request, socket, head);
      response.detachSocket(socket);
    });
  });

  return Object.freeze({
    port,
    /** Where programs call. */
    origin,
    /** Where pages are, and may call. */
    portal,
    isAtPortal: (host: string | undefined) => isAtPortal(host, places),
    routes,
    mischief,
    onRequest: requested.on,
    serveUpgrade: (path: string, handler: UpgradeHandler) => void upgrades.set(path, handler),
    /** For a test that puts something in front of the server, such as TLS: `localhost:8443`. */
    allowHost: (host: string) => void hosts.add(host),
    /**
     * Takes no more connections. `beforeCut` may still say goodbye on those that are open. Ends when every waiting
     * request has heard that it was cut off.
     */
    async close(beforeCut?: () => Promise<void>) {
      const closed = entrances.map((one) => new Promise((resolve) => one.close(resolve)));
      await beforeCut?.();
      isClosed = true;
      const cut = [...sockets].map((socket) => new Promise((resolve) => socket.once('close', resolve)));
      for (const socket of sockets) socket.destroy();
      await Promise.all([...closed, ...cut]);
    },
  });
}
