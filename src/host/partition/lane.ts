// One partition's way to the network: its route, its open connections, its proxies' logins and its last failures.
import { lookup as lookupInSystem } from 'node:dns';
import type { LookupFunction, Socket } from 'node:net';
import type { Duplex } from 'node:stream';
import type { Login, ProxyRoute } from '../api';
import { createLocalNetworkGuard, guardLookup, isPrivateHost, type LocalNetworkGuardDeps } from './local-network';
import {
  decideWay,
  describeWay,
  type ProxyServer,
  type ProxyTable,
  parseProxyTable,
  targetOf,
  type Way,
  type WayTarget,
} from './proxy/proxy-rules';
import type { SystemProxy } from './proxy/system-proxy';
import { RouteError, toRouteError } from './route-error';
import { openTunnel, type ProxyLogins } from './tunnel';

export type ProxyQuestion = { host: string; port: number; isFirstAttempt: boolean };
export type LaneDeps = {
  systemProxy: SystemProxy;
  /** For direct connections and for proxies, which look up the names of sites themselves. */
  lookup?: LookupFunction;
  askProxyLogin: (question: ProxyQuestion) => Promise<Login | null>;
  onProxyDown?: () => void;
  /** Throws when the wrong program answers a direct connection. */
  checkServer?: (socket: Socket) => Promise<void>;
} & Pick<LocalNetworkGuardDeps, 'publicHome' | 'onJudgedChanged' | 'tellWorkers'>;
export type Lane = ReturnType<typeof createLane>;

const MAX_FAILURES = 100;

export function createLane(deps: LaneDeps) {
  const { systemProxy, lookup = lookupInSystem, askProxyLogin, checkServer } = deps;
  /** A new object whenever other proxies may be in force. */
  let route: { readonly table: ProxyTable | 'system' } = { table: 'system' };
  const connections = new Set<Duplex>();
  const failures = new Map<string, RouteError>();
  const knownLogins = new Map<string, Login>();

  const serverKey = ({ scheme, host, port }: ProxyServer) => `${scheme}://${host}:${port}`;
  const targetKey = ({ host, port }: WayTarget) => `${host}:${port}`;
  const logins: ProxyLogins = {
    current: (server) => knownLogins.get(serverKey(server)) ?? null,
    async ask(server, isFirstAttempt) {
      knownLogins.delete(serverKey(server));
      const login = await askProxyLogin({ host: server.host, port: server.port, isFirstAttempt });
      if (login) knownLogins.set(serverKey(server), login);
      return login;
    },
  };

  async function decide(target: WayTarget): Promise<Way> {
    return route.table === 'system' ? systemProxy.decide(target) : decideWay(target, route.table);
  }

  const guard = createLocalNetworkGuard({
    publicHome: deps.publicHome,
    onJudgedChanged: deps.onJudgedChanged,
    tellWorkers: deps.tellWorkers,
    async addressesOf(target) {
      if ((await decide(target)).kind !== 'direct') return [];
      return new Promise((resolve, reject) => {
        lookup(target.host, { all: true }, (error, found) => {
          if (error || typeof found === 'string') reject(error);
          else resolve(found.map(({ address }) => address));
        });
      });
    },
  });

  /** The way may have ended at its proxy. Answers whether the computer's settings name another one for that. */
  function hasStandIn(way: Way, error: unknown): boolean {
    const isDown = error instanceof RouteError && error.engineName === 'ERR_PROXY_CONNECTION_FAILED';
    if (way.kind !== 'proxy' || !isDown) return false;
    deps.onProxyDown?.();
    if (way.hasStandIn) systemProxy.noteDown(way);
    return way.hasStandIn === true;
  }

  async function mayBePrivate(target: WayTarget, isFromElsewhere: boolean): Promise<boolean> {
    const isOpen = await guard.mayBePrivate(target, isFromElsewhere);
    if (!isOpen) guard.noteRefused(target);
    return isOpen;
  }

  /** Throws when `address`, where the target is found, is a private one that this partition must keep away from. */
  async function admit(target: WayTarget, address: string, isFromElsewhere: boolean) {
    if (!isPrivateHost(address) || (await mayBePrivate(target, isFromElsewhere))) return;
    throw new RouteError('ERR_NETWORK_ACCESS_DENIED');
  }

  function hold<Connection extends Duplex>(connection: Connection): Connection {
    if (connections.has(connection)) return connection; // it carries one request after another
    connections.add(connection);
    connection.once('close', () => connections.delete(connection));
    return connection;
  }

  function noteFailure(target: WayTarget, error: unknown): RouteError {
    const failure = toRouteError(error);
    failures.delete(targetKey(target));
    failures.set(targetKey(target), failure);
    for (const oldest of failures.keys()) if (failures.size > MAX_FAILURES) failures.delete(oldest);
    return failure;
  }

  const noteSuccess = (target: WayTarget) => void failures.delete(targetKey(target));

  /** Connecting takes time; what was begun under an earlier route must not go on under the new one. */
  function watchRoute(): () => boolean {
    const decidedBy = route;
    return () => route === decidedBy;
  }

  function closeConnections() {
    for (const connection of [...connections]) connection.destroy();
  }

  async function connect(target: WayTarget, proxyLogins: ProxyLogins, isFromElsewhere: boolean) {
    const way = await decide(target);
    await admit(target, target.host, isFromElsewhere);
    // A proxy's own name is looked up too.
    const isDirect = way.kind === 'direct';
    const allowed = isDirect ? guardLookup(lookup, () => mayBePrivate(target, isFromElsewhere)) : lookup;
    try {
      return { isDirect, socket: await openTunnel(way, target.host, target.port, proxyLogins, allowed) };
    } catch (error) {
      if (!hasStandIn(way, error)) throw error;
      return connect(target, proxyLogins, isFromElsewhere);
    }
  }

  systemProxy.onChanged(() => {
    if (route.table !== 'system') return;
    route = { table: 'system' };
    closeConnections();
  });

  return Object.freeze({
    logins,
    lookup,
    guard,
    admit,
    /** In force at once; connections that are open stay until they are closed. */
    setRoute(next: ProxyRoute) {
      // Rules that cannot be read let nothing out, and the caller learns why.
      route = { table: parseProxyTable('http://127.0.0.1:0', '<-loopback>') };
      route = { table: next.mode === 'system' ? 'system' : parseProxyTable(next.proxyRules, next.proxyBypassRules) };
    },
    decide,
    hasStandIn,
    describe: async (address: string) => describeWay(await decide(targetOf(address))),
    async open(target: WayTarget, ownLogins = logins, isFromElsewhere = false): Promise<Socket> {
      const isCurrent = watchRoute();
      try {
        const { isDirect, socket } = await connect(target, ownLogins, isFromElsewhere);
        if (isDirect) {
          guard.noteConnected(target, socket.remoteAddress ?? '');
          await checkServer?.(socket).catch((error) => {
            socket.destroy();
            throw error;
          });
        }
        if (!isCurrent()) {
          socket.destroy();
          throw new RouteError('ERR_NETWORK_CHANGED');
        }
        noteSuccess(target);
        return hold(socket);
      } catch (error) {
        throw noteFailure(target, error);
      }
    },
    watchRoute,
    noteSuccess,
    hold,
    noteFailure,
    /** Why the last connection to that address failed; null when it did not. */
    failureOf: (address: string): RouteError | null => failures.get(targetKey(targetOf(address))) ?? null,
    closeConnections,
    forgetLogins: () => knownLogins.clear(),
  });
}
