// One port for both ways to speak to the server. The first byte tells TLS from plain text.
import type { KeyObject } from 'node:crypto';
import type { Server } from 'node:http';
import { createServer } from 'node:net';
import { createServer as createTlsServer, type Server as TlsServer } from 'node:tls';
import { certify } from './own-certificate';
import { HEADERS_MS } from './silent-connections';

const TLS_HANDSHAKE = 0x16;

/** The key is read at the first call over TLS. */
export function createEntrance(server: Server, readKey: () => KeyObject) {
  let tls: TlsServer | undefined;

  function openTls() {
    const key = readKey();
    const credentials = { key: key.export({ type: 'pkcs8', format: 'pem' }), cert: certify(key) };
    return createTlsServer({ ...credentials, handshakeTimeout: HEADERS_MS }, (socket) =>
      server.emit('connection', socket),
    );
  }

  return createServer((socket) => {
    const giveUp = () => void socket.destroy();
    socket.on('error', giveUp);
    socket.setTimeout(HEADERS_MS, giveUp);
    socket.once('readable', () => {
      socket.setTimeout(0, giveUp); // takes it back
      const head: Buffer | null = socket.read(1);
      if (head) socket.unshift(head);
      if (head?.[0] === TLS_HANDSHAKE) (tls ??= openTls()).emit('connection', socket);
      else server.emit('connection', socket);
    });
  });
}
