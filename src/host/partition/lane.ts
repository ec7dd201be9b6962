// One partition's way to the network: its route, its open connections, its proxies' logins and its last failures.
import type { LookupFunction, Socket } from 'node:net';
import type { Duplex } from 'node:stream';
import type { Login, ProxyRoute } from '../api';
import {
  decideWay,
  describeWay,
  type ProxyServer,
  type ProxyTable,
  parseProxyTable,
  targetOf,
  type Way,
  type WayTarget,
} from './proxy-rules';
import { RouteError, toRouteError } from './route-error';
import type { SystemProxy } from './system-proxy';
import { openTunnel, type ProxyLogins } from './tunnel';

export type ProxyQuestion = { host: string; port: number; isFirstAttempt: boolean };
export type LaneDeps = {
  systemProxy: SystemProxy;
  /** For direct connections; a proxy looks names up itself. */
  lookup?: LookupFunction;
  askProxyLogin: (question: ProxyQuestion) => Promise<Login | null>;
};
export type Lane = ReturnType<typeof createLane>;

const MAX_FAILURES = 100;

export function createLane({ systemProxy, lookup, askProxyLogin }: LaneDeps) {
  let table: ProxyTable | 'system' = 'system';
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
    return table === 'system' ? systemProxy.decide(target) : decideWay(target, table);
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
    const decidedBy = table;
    return () => table === decidedBy;
  }

  return Object.freeze({
    logins,
    /** In force at once; connections that are open stay until they are closed. */
    setRoute(route: ProxyRoute) {
      // Rules that cannot be read let nothing out, and the caller learns why.
      table = parseProxyTable('http://127.0.0.1:0', '<-loopback>');
      if (route.mode === 'system') table = 'system';
      else table = parseProxyTable(route.proxyRules, route.proxyBypassRules);
    },
    decide,
    describe: async (address: string) => describeWay(await decide(targetOf(address))),
    async open(target: WayTarget, ownLogins: ProxyLogins = logins): Promise<Socket> {
      const isCurrent = watchRoute();
      try {
        const socket = await openTunnel(await decide(target), target.host, target.port, ownLogins, lookup);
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
    closeConnections() {
      for (const connection of [...connections]) connection.destroy();
    },
    forgetLogins: () => knownLogins.clear(),
  });
}
