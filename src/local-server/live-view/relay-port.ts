// A port of the relay that belongs to one client: there its peers reach it. All of them are on this computer.
import { createSocket } from 'node:dgram';
import { once } from 'node:events';

export type RelayPort = Awaited<ReturnType<typeof openRelayPort>>;
/** `channel`: the number that the client has given to this peer. */
export type Hear = (data: Buffer, peerPort: number, channel: number | null) => void;

export const LOOPBACK = '127.0.0.1';
/** A whole picture comes in one burst. */
const BUFFER_BYTES = 4 * 1_048_576;

export async function openRelayPort(hear: Hear) {
  const socket = await openSocket();
  const peers = new Map<number, number>();
  const channels = new Map<number, number>();
  let hasPeers = false;
  socket.on('message', (data, { port }) => hasPeers && hear(data, port, channels.get(port) ?? null));

  return Object.freeze({
    port: socket.address().port,
    /** Before that nothing comes in. */
    admitPeers() {
      hasPeers = true;
    },
    /** False when one of the two belongs to another. */
    bindChannel(channel: number, peerPort: number) {
      if ((peers.get(channel) ?? peerPort) !== peerPort || (channels.get(peerPort) ?? channel) !== channel)
        return false;
      peers.set(channel, peerPort);
      channels.set(peerPort, channel);
      return true;
    },
    peerOf: (channel: number) => peers.get(channel) ?? null,
    send(data: Buffer, peerPort: number) {
      if (hasPeers && peerPort > 0) socket.send(data, peerPort, LOOPBACK, () => {});
    },
    close: () => void socket.close(),
  });
}

/** What gets lost is sent again by those who need it, so nobody hears of errors. */
export async function openSocket() {
  const socket = createSocket('udp4').bind(0, LOOPBACK);
  await once(socket, 'listening');
  socket.setRecvBufferSize(BUFFER_BYTES);
  return socket.on('error', () => {});
}
