// A relay for one session of live view: TURN (RFC 8656) over UDP, on loopback only, with a login of its own. It speaks
// as much of the protocol as browsers use. The library that did this is no longer kept up.
import { createHash, randomBytes } from 'node:crypto';
import type { IceServer } from '../../shared/sharing/live-view-signalling';
import { SECOND_MS } from '../frame/clock';
import { newSecret } from '../frame/secrets';
import { type Hear, LOOPBACK, openRelayPort, openSocket, type RelayPort } from './relay-port';
import {
  type Address,
  FIELD,
  type Field,
  KIND,
  METHOD,
  parseTurnMessage,
  readAddress,
  readWords,
  type TurnMessage,
  writeAddress,
  writeNumber,
  writeTurnMessage,
  writeWords,
} from './turn-message';

export type Relay = { iceServer: IceServer; close(): void };
/** `transaction`: of the request that made it, which comes again when the answer was lost. */
type Allocation = RelayPort & { transaction: Buffer; end: NodeJS.Timeout };
/**
 * Fields make a success, a problem makes an error. `answer` tells them apart by the key `problem`.
 */
type Answer = readonly Field[] | { problem: number };

const REALM = 'live-view';
const LIFETIME_S = 600;
const [BAD_REQUEST, UNAUTHORIZED, FORBIDDEN, MISMATCH, NO_ROOM] = [400, 401, 403, 437, 508];
const CHANNEL_HEAD_BYTES = 4;
/**
 * TURN messages begin with two zero bits and so stay below 0x4000. The first two bytes are
 * therefore enough to tell channel data from messages.
 */
const isChannel = (word: number) => word >= 0x4000 && word <= 0x4fff;

export async function openRelay(): Promise<Relay> {
  const [username, credential, nonce] = [newSecret(), newSecret(), newSecret()];
  const key = createHash('md5').update(`${username}:${REALM}:${credential}`).digest(); // as the protocol wants it
  /** By the client's address. */
  const allocations = new Map<string, Allocation>();
  /** Those under way, by their requests. */
  const opening = new Map<string, Promise<Allocation>>();
  const door = await openSocket();
  let isClosed = false;

  const nameOf = ({ address, port }: Address) => `${address}:${port}`;
  // Does nothing after closing, because sending on a closed socket throws and late answers may
  // still be on their way. Errors of sending are dropped: a client repeats its request.
  const tell = (client: Address, bytes: Buffer) => isClosed || door.send(bytes, client.port, client.address, () => {});

  // May be called for a client that has nothing, or twice, since the entry is removed first. The
  // timer has to go as well, or it could later release a newer allocation of the same client.
  function release(client: Address) {
    const allocation = allocations.get(nameOf(client));
    allocations.delete(nameOf(client));
    clearTimeout(allocation?.end);
    allocation?.close();
  }

  async function openFor(client: Address, transaction: Buffer): Promise<Allocation> {
    const hear: Hear = (data, port, channel) => {
      // A peer with a channel costs only 4 bytes of head: 5 bytes of data go out as 9. Others come
      // wrapped in a message that names their port.
      if (channel !== null) return tell(client, Buffer.concat([writeWords(channel, data.length), data]));
      const fields: Field[] = [
        [FIELD.peer, writeAddress({ address: LOOPBACK, port })],
        [FIELD.data, data],
      ];
      return tell(client, writeTurnMessage(METHOD.data + KIND.indication, randomBytes(12), fields));
    };
    const port = await openRelayPort(hear);
    // Two requests with different transactions can both pass the check in `allocate` while neither
    // port is open. The one that finishes later closes the other's port here, before `set` would
    // lose sight of it.
    release(client); // of another request that came meanwhile
    // `unref` keeps a waiting timer from holding the process open.
    const end = setTimeout(() => release(client), LIFETIME_S * SECOND_MS).unref();
    const allocation = { ...port, transaction, end };
    allocations.set(nameOf(client), allocation);
    // `close` could not see a port that was still opening, so that port is closed here.
    if (isClosed) release(client);
    return allocation;
  }

  /** A request comes again when its answer is late. */
  function openOnce(client: Address, transaction: Buffer) {
    const request = transaction.toString('hex');
    // A repeated request joins the opening that is under way instead of taking a second port.
    // `finally` runs only after the `set` below, and also clears a failed attempt, so that the
    // same request can try again.
    const begun = opening.get(request) ?? openFor(client, transaction).finally(() => opening.delete(request));
    opening.set(request, begun);
    return begun;
  }

  async function allocate({ transaction }: TurnMessage, client: Address): Promise<Answer> {
    const known = allocations.get(nameOf(client));
    // The same transaction is a repetition and gets the same port once more. A different one is
    // refused with 437 while the client still has an allocation.
    if (known && !known.transaction.equals(transaction)) return { problem: MISMATCH };
    const allocation = known ?? (await openOnce(client, transaction).catch(() => null));
    if (!allocation) return { problem: NO_ROOM };
    return [
      [FIELD.relayed, writeAddress({ address: LOOPBACK, port: allocation.port })],
      [FIELD.mapped, writeAddress(client)],
      [FIELD.lifetime, writeNumber(LIFETIME_S)],
    ];
  }

  async function serve(message: TurnMessage, client: Address): Promise<Answer> {
    const { type, fields } = message;
    // A message without a username ends here too, as the comparison then gives undefined. The
    // signature is checked only when the name fits.
    const isOurs = fields.get(FIELD.username)?.equals(Buffer.from(username)) && message.isSignedWith(key);
    if (!isOurs) return { problem: UNAUTHORIZED };
    if (type === METHOD.allocate) return allocate(message, client);
    const allocation = allocations.get(nameOf(client));
    if (!allocation) return { problem: MISMATCH };

    if (type === METHOD.refresh) {
      // A lifetime of zero gives the allocation back. Any other wish is answered with the full 600
      // seconds, and the running timer starts over.
      const isLast = fields.get(FIELD.lifetime)?.equals(writeNumber(0));
      if (isLast) release(client);
      else allocation.end.refresh();
      return [[FIELD.lifetime, writeNumber(isLast ? 0 : LIFETIME_S)]];
    }
    if (type !== METHOD.permit && type !== METHOD.bindChannel) return { problem: BAD_REQUEST };
    const peer = readAddress(fields.get(FIELD.peer));
    // A missing address is refused here as well, since it is not equal to the loopback address
    // either.
    if (peer?.address !== LOOPBACK) return { problem: FORBIDDEN };
    if (type === METHOD.bindChannel) {
      // The default 0 lies outside the range of channels, so a request without a channel number is
      // refused like one with a wrong number.
      const [channel = 0] = readWords(fields.get(FIELD.channel));
      if (!isChannel(channel) || !allocation.bindChannel(channel, peer.port)) return { problem: BAD_REQUEST };
    }
    // Reached by both kinds of request, so a client that binds a channel needs no separate permit.
    allocation.admitPeers();
    return [];
  }

  async function answer(message: TurnMessage, client: Address) {
    const { type, transaction } = message;
    const given = await serve(message, client);
    if (!('problem' in given)) return tell(client, writeTurnMessage(type + KIND.success, transaction, given, key));
    const { problem } = given;
    // The code is split into hundreds and the rest: 437 becomes 4 and 37.
    const fields: Field[] = [[FIELD.errorCode, Buffer.from([0, 0, Math.floor(problem / 100), problem % 100])]];
    // Whoever gets this far has shown the right login, so the error can be signed. The refusal of
    // a login below goes out unsigned.
    if (problem !== UNAUTHORIZED) return tell(client, writeTurnMessage(type + KIND.error, transaction, fields, key));
    // Every client begins like this: it asks without a login, and learns what to sign.
    fields.push([FIELD.realm, Buffer.from(REALM)], [FIELD.nonce, Buffer.from(nonce)]);
    return tell(client, writeTurnMessage(type + KIND.error, transaction, fields));
  }

  door.on('message', (bytes, client) => {
    const allocation = allocations.get(nameOf(client));
    const [channel = 0, length = 0] = readWords(bytes.subarray(0, CHANNEL_HEAD_BYTES));
    if (isChannel(channel)) {
      // The announced length cuts off padding. When it is larger than the datagram, `subarray`
      // yields just what is there.
      const data = bytes.subarray(CHANNEL_HEAD_BYTES, CHANNEL_HEAD_BYTES + length);
      // An unbound channel becomes port 0, which `send` ignores; without an allocation nothing is
      // sent at all.
      allocation?.send(data, allocation.peerOf(channel) ?? 0);
      return;
    }
    const message = parseTurnMessage(bytes);
    // An indication gets no answer, so one that lacks a peer or data is dropped without a word. Of
    // the other messages only requests are served.
    if (message?.type === METHOD.send + KIND.indication) {
      const [peer, data] = [readAddress(message.fields.get(FIELD.peer)), message.fields.get(FIELD.data)];
      if (peer?.address === LOOPBACK && data) allocation?.send(data, peer.port);
    } else if (message && (message.type & KIND.error) === KIND.request) void answer(message, client);
  });

  return {
    iceServer: { urls: [`turn:${LOOPBACK}:${door.address().port}?transport=udp`], username, credential },
    close() {
      if (isClosed) return;
      // Set before anything is closed: `tell` falls silent, and a port still opening closes itself
      // when it is done. A second call returns above, because closing a socket twice throws.
      isClosed = true;
      for (const { end, close } of allocations.values()) {
        clearTimeout(end);
        close();
      }
      allocations.clear();
      door.close();
    },
  };
}
