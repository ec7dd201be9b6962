// Knows whose program answers at the ports of the application's own servers on this computer. Once such a server has
// ended, any user may take its port, and would be told the application's secrets.
import { readFileSync } from 'node:fs';
import type { Socket } from 'node:net';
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

const LOOPBACK = '127.0.0.1';
/** A busy server takes its time to accept a connection, and belongs to nobody until then. */
const TAKEN_MS = 10_000;

export function createKnownServers({ noteFile, ownUser = process.getuid?.(), report }: KnownServersDeps) {
  const ports = new Set<number>();

  function readNote(): Record<string, unknown> {
    try {
      return Object(JSON.parse(readFileSync(noteFile, 'utf8')));
    } catch {
      return {}; // none yet, or a damaged one
    }
  }

  /** Our own program is always welcome. Somebody else's is as long as nobody was there before. */
  function isKnown(port: number, user: number) {
    const note = readNote();
    if (note[port] === user) return true;
    if (user !== ownUser && note[port] !== undefined) return false;
    tryWriteNote(noteFile, JSON.stringify({ ...note, [port]: user }), report);
    return true;
  }

  return Object.freeze({
    keep(address: string) {
      const { protocol, hostname, port } = new URL(address);
      // Elsewhere a certificate proves the server. Only Linux tells whose a program is.
      if (protocol === 'http:' && hostname === LOOPBACK && process.platform === 'linux') ports.add(Number(port || 80));
    },
    /** Throws when a stranger is at the other end. Nothing may be sent before. */
    async check(socket: Socket) {
      const { remoteAddress, remotePort = 0 } = socket;
      if (remoteAddress !== LOOPBACK || !ports.has(remotePort)) return;
      const end = performance.now() + TAKEN_MS;
      let user = await userBehind(socket);
      for (; user === null && !socket.destroyed && performance.now() < end; user = await userBehind(socket))
        await sleep(10);
      if (user !== null && isKnown(remotePort, user)) return;
      if (user !== null) report(new Error(`User ${user} has taken port ${remotePort}, where our server was`));
      throw new RouteError('ERR_NETWORK_ACCESS_DENIED');
    },
  });
}
