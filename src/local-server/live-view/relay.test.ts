// The relay, spoken to as a browser would.
import { createHash, createHmac, randomBytes } from 'node:crypto';
import { createSocket } from 'node:dgram';
import { once } from 'node:events';
import { expect, onTestFinished, test } from 'vitest';
import { openRelay } from './relay';

/**
 * The numbers are written out here and not taken from the relay's own module, so a wrong number
 * there would show. An answer carries the method with the success bits added.
 */
const [ALLOCATE, REFRESH, CHANNEL_BIND, SUCCESS] = [0x003, 0x004, 0x009, 0x100];
const FIELD = {
  user: 6,
  signature: 8,
  channel: 12,
  lifetime: 13,
  peer: 18,
  realm: 20,
  nonce: 21,
  relayed: 22,
  udp: 25,
};
/**
 * The first byte is 17, the protocol number of UDP; the other three are reserved. `hex` can be
 * called above its declaration because functions are hoisted.
 */
const UDP: Field = [FIELD.udp, hex('11000000')];
const HERE = '127.0.0.1';
type Field = [type: number, value: Buffer];

function hex(digits: string) {
  return Buffer.from(digits, 'hex');
}
const word = (value: number) => Buffer.from([value >> 8, value & 255]);
/**
 * The length counts the value alone, and zeros fill it up to a multiple of four: for 5 bytes, -5 &
 * 3 gives 3 more.
 */
const encode = ([type, value]: Field) =>
  Buffer.concat([word(type), word(value.length), value, Buffer.alloc(-value.length & 3)]);

async function openSocket() {
  const socket = createSocket('udp4').bind(0, HERE);
  onTestFinished(() => void socket.close());
  await once(socket, 'listening');
  return socket;
}

async function setup() {
  const relay = await openRelay();
  onTestFinished(relay.close);
  const port = Number(/:(\d+)\?/.exec(relay.iceServer.urls[0]!)![1]);
  const client = await openSocket();

  // Takes the next datagram as the answer, so only one exchange may be under way at a time.
  async function exchange(method: number, fields: Field[], key?: Buffer) {
    const body = Buffer.concat(fields.map(encode));
    // The signature covers the header, so the length must already include the 24 bytes that the
    // signature will add: 4 of head and 20 of SHA-1.
    const parts = [word(method), word(body.length + (key ? 24 : 0)), hex('2112a442'), randomBytes(12), body];
    if (key) parts.push(encode([FIELD.signature, createHmac('sha1', key).update(Buffer.concat(parts)).digest()]));
    client.send(Buffer.concat(parts), port, HERE);
    const [answer] = (await once(client, 'message')) as [Buffer];
    const found = new Map<number, Buffer>();
    // Fields begin after the 20 bytes of the header. Each step rounds the length up to four, so a
    // value of 5 bytes moves on by 4 + 8.
    for (let at = 20; at < answer.length; at += 4 + ((answer.readUInt16BE(at + 2) + 3) & ~3)) {
      found.set(answer.readUInt16BE(at), answer.subarray(at + 4, at + 4 + answer.readUInt16BE(at + 2)));
    }
    return { isOk: answer.readUInt16BE(0) === (method | SUCCESS), found };
  }

  // This first request has no login. It is refused, but the refusal brings the realm and nonce for
  // signing the others.
  const { found } = await exchange(ALLOCATE, [UDP]);
  const [realm, nonce] = [found.get(FIELD.realm)!, found.get(FIELD.nonce)!];
  function ask(method: number, fields: Field[], { username, credential } = relay.iceServer) {
    const key = createHash('md5').update(`${username}:${realm}:${credential}`).digest();
    const login: Field[] = [
      [FIELD.user, Buffer.from(username!)],
      [FIELD.realm, realm],
      [FIELD.nonce, nonce],
    ];
    return exchange(method, [...fields, ...login], key);
  }
  return { relay, port, client, ask };
}

test('only its own login gets in', async () => {
  const { relay, ask } = await setup();
  // Every object inherits a `constructor`, and `String(Object)` is its text. A relay that looked
  // up logins in a plain object would accept this pair.
  for (const login of [{ credential: 'guessed' }, { username: 'constructor', credential: String(Object) }]) {
    expect((await ask(ALLOCATE, [UDP], { ...relay.iceServer, ...login })).isOk).toBe(false);
  }
});

test('what only looks like a message does no harm', async () => {
  const { port, client, ask } = await setup();
  // Heads cut short, a channel that announces 255 bytes and brings none, and a field longer than
  // its message. Were one of them answered with an error, the next exchange would take that for
  // its own answer.
  const cut = ['00', '4000', '400000', '400000ff', '0003000021', `00030004${'2112a442'}${'00'.repeat(12)}0006ffff`];
  for (const bytes of cut) client.send(hex(bytes), port, HERE);
  expect((await ask(ALLOCATE, [UDP])).isOk).toBe(true);
  for (const field of [
    [FIELD.channel, hex('40')],
    [FIELD.peer, hex('0001')],
  ] as Field[]) {
    expect((await ask(CHANNEL_BIND, [field])).isOk).toBe(false);
  }
});

test('a channel carries both ways, also after a refresh; closing frees the port', async () => {
  const { relay, port, client, ask } = await setup();
  const peer = await openSocket();
  // The port lies two bytes into the value, XORed with the upper half of the protocol's magic
  // cookie.
  const relayedPort = (await ask(ALLOCATE, [UDP])).found.get(FIELD.relayed)!.readUInt16BE(2) ^ 0x2112;
  expect((await ask(REFRESH, [])).found.get(FIELD.lifetime)!.readUInt32BE()).toBe(600);
  // The address is masked with the whole cookie: 7f000001 XOR 2112a442 is 5e12a443.
  const peerAddress = Buffer.concat([word(1), word(peer.address().port ^ 0x2112), hex('5e12a443')]);
  const bound = await ask(CHANNEL_BIND, [
    [FIELD.channel, hex('40000000')],
    [FIELD.peer, peerAddress],
  ]);
  expect([bound.isOk, bound.found.has(FIELD.signature)]).toEqual([true, true]);

  client.send(encode([0x4000, Buffer.from('there')]), port, HERE);
  expect(String((await once(peer, 'message'))[0])).toBe('there');
  // Neither length is a multiple of four, and both must come back without padding: '!' as 40 00 00
  // 01 21.
  for (const text of ['!', '-back']) {
    peer.send(text, relayedPort, HERE);
    expect((await once(client, 'message'))[0]).toEqual(
      Buffer.concat([hex('4000'), word(text.length), Buffer.from(text)]),
    );
  }

  relay.close();
  // Binding fails if the relay still holds the port, and `once` then rejects.
  const successor = createSocket('udp4').bind(relayedPort, HERE);
  await once(successor, 'listening');
  successor.close();
});
