// The beginning of every X11 connection: finding the display, showing it the user's cookie, and reading its answer.
import { readFileSync } from 'node:fs';
import { createConnection, type Socket } from 'node:net';
import { homedir, hostname } from 'node:os';
import { join } from 'node:path';

type Environment = Readonly<Record<string, string | undefined>>;
export type X11Connection = {
  socket: Socket;
  root: number;
  /** From here on the connection names what it makes. */
  firstId: number;
  /** The bits in which the numbers of one program differ. */
  idMask: number;
  firstKey: number;
  lastKey: number;
};

const COOKIE_KIND = 'MIT-MAGIC-COOKIE-1';
/** A Wayland desktop starts its X display for the first program that asks. Right after the login that can take a while. */
const SETUP_TIMEOUT_MS = 30_000;
const FIRST_PORT = 6_000;
const ACCEPTED = 1;

export const padded = (length: number) => (length + 3) & ~3;

/** The socket never keeps the application alive. */
export async function connectToDisplay(environment: Environment): Promise<X11Connection> {
  const [, host = '', number = '0'] = environment['DISPLAY']?.match(/^(?:unix)?([^:]*):(\d+)/) ?? [];
  const hello = writeHello(readCookie(environment, number));
  const socket = host
    ? createConnection({ host, port: FIRST_PORT + Number(number) })
    : createConnection({ path: `/tmp/.X11-unix/X${number}` });
  socket.unref();
  const setup = await shakeHands(socket, hello);
  const firstScreen = 40 + padded(setup.readUInt16LE(24)) + setup.readUInt8(29) * 8; // after vendor and formats
  return {
    socket,
    root: setup.readUInt32LE(firstScreen),
    firstId: setup.readUInt32LE(12),
    idMask: setup.readUInt32LE(16),
    firstKey: setup.readUInt8(34),
    lastKey: setup.readUInt8(35),
  };
}

function writeHello(cookie: Buffer): Buffer {
  const name = cookie.length > 0 ? COOKIE_KIND : '';
  const hello = Buffer.alloc(12 + padded(name.length) + padded(cookie.length));
  hello.write('l', 0);
  hello.writeUInt16LE(11, 2);
  hello.writeUInt16LE(name.length, 6);
  hello.writeUInt16LE(cookie.length, 8);
  hello.write(name, 12, 'latin1');
  cookie.copy(hello, 12 + padded(name.length));
  return hello;
}

function shakeHands(socket: Socket, hello: Buffer): Promise<Buffer> {
  return new Promise((resolve, reject) => {
    let answer: Buffer = Buffer.alloc(0);
    const fail = (error: Error) => {
      clearTimeout(timer);
      socket.destroy();
      reject(error);
    };
    const timer = setTimeout(() => fail(new Error('The X display does not answer')), SETUP_TIMEOUT_MS);
    const hear = (bytes: Buffer) => {
      answer = Buffer.concat([answer, bytes]);
      if (answer.length < 8 || answer.length < 8 + answer.readUInt16LE(6) * 4) return;
      clearTimeout(timer);
      socket.off('data', hear);
      if (answer.readUInt8(0) === ACCEPTED) resolve(answer);
      else fail(new Error('The X display refused the connection'));
    };
    socket.on('error', fail);
    socket.on('close', () => fail(new Error('The X display ended the connection')));
    socket.on('data', hear);
    socket.write(hello);
  });
}

/** What lets us in, from the user's file; empty when the display asks for nothing. */
function readCookie(environment: Environment, display: string): Buffer {
  let bytes: Buffer;
  try {
    bytes = readFileSync(environment['XAUTHORITY'] || join(homedir(), '.Xauthority'));
  } catch {
    return Buffer.alloc(0);
  }
  const entries: Array<{ address: string; cookie: Buffer }> = [];
  // Each entry: two bytes of kind, then address, display, name and data, each with its length in front.
  for (let at = 0; at + 2 < bytes.length; ) {
    at += 2;
    const fields = Array.from({ length: 4 }, () => {
      const start = at + 2;
      at = start + bytes.readUInt16BE(start - 2);
      return bytes.subarray(start, at);
    });
    const [address, number, name, cookie] = fields as [Buffer, Buffer, Buffer, Buffer];
    const isForDisplay = number.length === 0 || number.toString() === display;
    if (name.toString() === COOKIE_KIND && isForDisplay) entries.push({ address: address.toString(), cookie });
  }
  // A shared home folder holds other computers' cookies too; but this one may have been renamed since the login.
  const own = entries.find(({ address }) => address === '' || address === hostname());
  return (own ?? entries[0])?.cookie ?? Buffer.alloc(0);
}
