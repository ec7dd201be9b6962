// Ends a connection whose next request does not arrive whole, down to the last header. A process may hold only so many,
// and Node would look for such ones at all times, even while nobody calls.
import type { Server } from 'node:http';
import type { Socket } from 'node:net';
import { SECOND_MS } from './clock';

export const HEADERS_MS = 30 * SECOND_MS;

export function endSilentConnections(server: Server) {
  const limits = new WeakMap<Socket, NodeJS.Timeout>();
  const begin = (socket: Socket) => limits.set(socket, setTimeout(() => socket.destroy(), HEADERS_MS).unref());
  const stop = (socket: Socket) => clearTimeout(limits.get(socket));

  server.on('connection', (socket) => {
    begin(socket);
    socket.once('close', () => stop(socket));
  });
  server.on('request', ({ socket }, response) => {
    stop(socket);
    response.once('close', () => socket.destroyed || begin(socket));
  });
  server.on('upgrade', ({ socket }) => stop(socket));
}
