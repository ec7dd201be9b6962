// Ends a connection whose next request does not arrive. A process may hold only so many, and Node would look for
// such ones at all times, even while nobody calls.
import type { IncomingMessage, Server } from 'node:http';
import type { Socket } from 'node:net';
import { MINUTE_MS, SECOND_MS } from './clock';

/** Down to the last header. */
export const HEADERS_MS = 30 * SECOND_MS;
/** In which nothing of the body arrives. */
const BODY_MS = 5 * MINUTE_MS;

export function endSilentConnections(server: Server) {
  const limits = new WeakMap<Socket, NodeJS.Timeout>();
  const stop = (socket: Socket) => clearTimeout(limits.get(socket));

  function expect(socket: Socket, limitMs: number, hasArrived = () => false) {
    stop(socket);
    limits.set(socket, setTimeout(() => hasArrived() || socket.destroy(), limitMs).unref());
  }

  function expectBody(request: IncomingMessage) {
    const { socket } = request;
    const { bytesRead } = socket;
    expect(socket, BODY_MS, () => {
      const isComing = !request.complete && socket.bytesRead > bytesRead;
      if (isComing) expectBody(request);
      return isComing || request.complete;
    });
  }

  server.on('connection', (socket) => {
    expect(socket, HEADERS_MS);
    socket.once('close', () => stop(socket));
  });
  server.on('request', (request, response) => {
    const { socket } = request;
    expectBody(request);
    response.once('close', () => socket.destroyed || expect(socket, HEADERS_MS));
  });
  server.on('upgrade', ({ socket }) => stop(socket));
}
