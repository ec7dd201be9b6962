// Knows whose program answers at the ports of the application's own servers on this computer. Once such a server has
// ended, any user may take its port, and would be told the application's secrets.
import { once } from 'node:events';
import { readFileSync } from 'node:fs';
import { request } from 'node:http';
import { connect, type Socket } from 'node:net';
import { setTimeout as sleep } from 'node:timers/promises';
import { tryWriteNote } from './browser/own-files';
import { userBehind } from './loopback-user';
import { RouteError } from './partition/route-error';

export type KnownServersDeps = {
  /** Remembers who has answered at which port. */
  noteFile: string;
  ownUser?: number;
  report: (error: unknown) => void;
};
export type KnownServers = ReturnType<typeof createKnownServers>;

const LOOPBACK = /^127\.\d+\.\d+\.\d+$/;
/** A busy server takes its time to accept a connection, and belongs to nobody until then. */
const TAKEN_MS = 10_000;
const ANSWERED_MS = 10_000;

async function askWhereTo(address: string, socket: Socket): Promise<string> {
  const options = { method: 'HEAD', createConnection: () => socket, signal: AbortSignal.timeout(ANSWERED_MS) };
  const [{ headers }] = await once(request(address, options).end(), 'response');
  const next = new URL(headers.location ?? address, address);
  next.hash = new URL(address).hash;
  return next.href;
}

export function createKnownServers({ noteFile, ownUser = process.getuid?.(), report }: KnownServersDeps) {
  const ports = new Set<number>();
  const ownPorts = new Set<number>();

  function readNote(): Record<string, unknown> {
    try {
      return Object(JSON.parse(readFileSync(noteFile, 'utf8')));
    } catch {
      return {}; // none yet, or a damaged one
    }
  }

  /** Our own program is always welcome. Somebody else's is at a port that is not ours, if nobody was there before. */
  function isKnown(port: number, user: number) {
    if (user !== ownUser && ownPorts.has(port)) return false;
    const note = readNote();
    if (note[port] === user) return true;
    if (user !== ownUser && note[port] !== undefined) return false;
    tryWriteNote(noteFile, JSON.stringify({ ...note, [port]: user }), report);
    return true;
  }

  // Elsewhere a certificate proves the server. Only Linux tells whose a program is.
  function localPortOf(address: string) {
    const { protocol, hostname, port } = new URL(address);
    return protocol === 'http:' && LOOPBACK.test(hostname) && process.platform === 'linux' ? Number(port || 80) : null;
  }

  async function check(socket: Socket) {
    const { remoteAddress = '', remotePort = 0 } = socket;
    if (!LOOPBACK.test(remoteAddress) || !ports.has(remotePort)) return;
    const end = performance.now() + TAKEN_MS;
    let user = await userBehind(socket);
    for (; user === null && !socket.destroyed && performance.now() < end; user = await userBehind(socket))
      await sleep(10);
    if (user !== null && isKnown(remotePort, user)) return;
    if (user !== null) report(new Error(`User ${user} has taken port ${remotePort}, where our server was`));
    throw new RouteError('ERR_NETWORK_ACCESS_DENIED');
  }

  return Object.freeze({
    keep(address: string, { isOwn = false } = {}) {
      const port = localPortOf(address);
      if (port === null) return;
      ports.add(port);
      if (isOwn) ownPorts.add(port);
    },
    /** Throws when a stranger is at the other end. Nothing may be sent before. */
    check,
    /**
     * The same before another program is sent there, such as the person's browser. Throws also when nobody is there.
     * Answers where the server leads on to: at our usual address the browser would first ask a worker that a stranger
     * may have left there.
     */
    async followAddress(address: string): Promise<string> {
      const port = localPortOf(address);
      if (port === null || !ports.has(port)) return address;
      const socket = connect(port, new URL(address).hostname);
      try {
        await once(socket, 'connect');
        await check(socket);
        const next = await askWhereTo(address, socket);
        return localPortOf(next) === port ? next : address;
      } finally {
        socket.destroy();
      }
    },
  });
}
