// A TURN relay for one session: UDP, on loopback only, with a login of its own. The library was written to run until
// its process ends and leaves parts of the protocol out; this file makes up for both.
import type { Socket } from 'node:dgram';
import { type EventEmitter, once } from 'node:events';
import { createRequire } from 'node:module';
import type { IceServer } from '../../shared/sharing/live-view-signalling';
import { newSecret } from '../frame/secrets';

type Address = { address: string; port: number };
type Allocation = { sockets: Socket[]; timer: NodeJS.Timeout; channelBindings: Record<number, Address | undefined> };
type Turn = EventEmitter & {
  start(): void;
  stop(): void;
  network: { listeningPort: number; sockets: Socket[] };
  /** By the client's address. */
  allocations: Record<string, Allocation | undefined>;
  authentification: { generateNonce(): string; checkNonce(nonce: string): boolean };
};
export type Relay = { iceServer: IceServer; close(): void };

const LOOPBACK = '127.0.0.1';
const LIFETIME_S = 600;
const CHANNEL_HEAD_BYTES = 4;
/** A whole picture comes in one burst. */
const BUFFER_BYTES = 4 * 1_048_576;

export async function openRelay(): Promise<Relay> {
  const [username, credential, nonce] = [newSecret(), newSecret(), newSecret()];
  const turn: Turn = new (createRequire(import.meta.url)('node-turn'))({
    listeningIps: [LOOPBACK],
    relayIps: [LOOPBACK],
    authMech: 'long-term',
    realm: 'live-view',
    // Without a prototype: "constructor" would be a user, with a password that everybody knows.
    credentials: Object.assign(Object.create(null), { [username]: credential }),
    debug() {},
  });
  let isClosed = false;

  // A refresh reads these two, which nothing sets: each allocation would end at its first one.
  Object.assign(turn, { defaultLifetime: LIFETIME_S, maxAllocateTimeout: LIFETIME_S });
  // Its own nonces each keep a timer for an hour, for whoever asks.
  Object.assign(turn.authentification, { generateNonce: () => nonce, checkNonce: (given: string) => given === nonce });
  // A browser ignores an answer that is not signed, and gives the path up when it has asked long enough.
  turn.prependListener('channel_bind', (_request, reply) => reply.addAttribute('message-integrity'));
  turn.allocations = new Proxy<Turn['allocations']>(
    {},
    {
      set(all, client: string, allocation: Allocation) {
        release(all[client]);
        allocation.sockets.forEach(protect);
        all[client] = allocation;
        if (isClosed) queueMicrotask(() => delete turn.allocations[client]);
        return true;
      },
      deleteProperty(all, client: string) {
        release(all[client]);
        return delete all[client];
      },
    },
  );

  turn.network.listeningPort = 0; // its options take 0 for the usual port
  turn.start();
  const door = turn.network.sockets[0]!;
  await once(door, 'listening');
  door.setRecvBufferSize(BUFFER_BYTES);
  // What a client sends on a channel is dropped by the library.
  door.on('message', (data, from) => {
    if (data.length < CHANNEL_HEAD_BYTES) return;
    const allocation = turn.allocations[`UDP://${from.address}:${from.port}>${LOOPBACK}:0`];
    const peer = allocation?.channelBindings[data.readUInt16BE(0)];
    const payload = data.subarray(CHANNEL_HEAD_BYTES, CHANNEL_HEAD_BYTES + data.readUInt16BE(2));
    if (peer?.port) allocation!.sockets[0]!.send(payload, peer.port, peer.address, () => {});
  });

  return {
    iceServer: { urls: [`turn:${LOOPBACK}:${door.address().port}?transport=udp`], username, credential },
    close() {
      if (isClosed) return;
      isClosed = true;
      for (const client of Object.keys(turn.allocations)) delete turn.allocations[client];
      turn.stop();
    },
  };
}

function release(allocation?: Allocation) {
  clearTimeout(allocation?.timer);
  for (const socket of allocation?.sockets ?? []) socket.close();
}

/** The library throws at a datagram that is too short, which any program of this machine can send. */
function protect(socket: Socket) {
  const emit = socket.emit.bind(socket) as (...event: unknown[]) => boolean;
  socket.setRecvBufferSize(BUFFER_BYTES);
  socket.emit = (...event: unknown[]) => {
    try {
      return emit(...event);
    } catch {
      return false;
    }
  };
}
