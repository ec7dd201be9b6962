// One X11 connection: carries requests to the display, and answers and events back. Opened at the first use.
import { connectToDisplay, padded, type X11Connection } from './x11-connection';

export type X11LinkDeps = { environment: Readonly<Record<string, string | undefined>> };
export type XWindow = number;
type Waiting = { sequence: number; resolve(reply: Buffer): void; reject(error: Error): void };

const INTERN_ATOM = 16;
const GET_PROPERTY = 20;
const GET_INPUT_FOCUS = 43; // the cheapest question
const QUERY_EXTENSION = 98;
const ERROR = 0;
const REPLY = 1;
const GENERIC_EVENT = 35;
const XI_SELECT_EVENTS = 46;
const XI_QUERY_VERSION = 47;

export class X11Link {
  readonly #environment: X11LinkDeps['environment'];
  readonly #waiting: Waiting[] = [];
  readonly #atoms = new Map<string, Promise<number>>();
  readonly #listeners = new Map<number, (event: Buffer) => void>();
  #opened: Promise<X11Connection> | null = null;
  #noteClosed = () => {};
  #received: Buffer = Buffer.alloc(0);
  #sequence = 0;

  constructor({ environment }: X11LinkDeps) {
    this.#environment = environment;
  }

  open(): Promise<X11Connection> {
    this.#opened ??= this.#connect();
    return this.#opened;
  }

  close() {
    this.#opened?.then(({ socket }) => socket.destroy()).catch(() => {});
    this.#opened = null;
  }

  /** What the display held for the connection is gone with it. The next request opens another one. */
  onClosed(listener: () => void) {
    this.#noteClosed = listener;
  }

  /** Each kind of event has one listener. */
  on(kind: number, listener: (event: Buffer) => void) {
    this.#listeners.set(kind, listener);
  }

  async send(bytes: Buffer): Promise<number> {
    const { socket } = await this.open();
    this.#sequence = (this.#sequence + 1) & 0xffff;
    socket.write(bytes);
    return this.#sequence;
  }

  /** Fails where the display refuses it. What has no answer of its own counts as done with the next one: see `finish`. */
  async ask(bytes: Buffer): Promise<Buffer> {
    const sequence = await this.send(bytes);
    return new Promise((resolve, reject) => this.#waiting.push({ sequence, resolve, reject }));
  }

  /** All that was sent before is done by then. */
  async finish(): Promise<void> {
    await this.ask(request(GET_INPUT_FOCUS, 0, []));
  }

  readAtom(name: string): Promise<number> {
    const known = this.#atoms.get(name);
    if (known) return known;
    const atom = this.#askAbout(INTERN_ATOM, name).then((reply) => reply.readUInt32LE(8));
    this.#atoms.set(name, atom);
    return atom;
  }

  /** Empty when there is none. */
  async readProperty(window: XWindow, name: string): Promise<Buffer> {
    const atom = await this.readAtom(name);
    const reply = await this.ask(request(GET_PROPERTY, 0, [window, atom, 0, 0, 1_024])).catch(() => null);
    if (!reply) return Buffer.alloc(0);
    return reply.subarray(32, 32 + reply.readUInt32LE(16) * (reply.readUInt8(1) / 8));
  }

  /** The number that its requests begin with. Null: the display lacks it. */
  async findExtension(name: string): Promise<number | null> {
    const answer = await this.#askAbout(QUERY_EXTENSION, name);
    return answer.readUInt8(8) === 0 ? null : answer.readUInt8(9);
  }

  /** Some kinds of what keyboards and mice do, as only their extension tells it: with its time, and from other programs. */
  async onInput(window: XWindow, kinds: readonly number[], listener: (event: Buffer) => void): Promise<void> {
    const input = await this.findExtension('XInputExtension');
    if (input === null) return;
    const [version, allMasters, maskWords] = [2 | (2 << 16), 1, 1];
    const mask = kinds.reduce((sum, kind) => sum | (1 << kind), 0);
    await this.ask(request(input, XI_QUERY_VERSION, [version]));
    this.on(GENERIC_EVENT, listener);
    await this.send(request(input, XI_SELECT_EVENTS, [window, 1, allMasters | (maskWords << 16), mask]));
  }

  #askAbout(code: number, name: string): Promise<Buffer> {
    return this.ask(withBody(request(code, 0, [name.length]), Buffer.from(name, 'latin1')));
  }

  async #connect(): Promise<X11Connection> {
    const opened = await connectToDisplay(this.#environment).catch((error) => {
      this.#opened = null;
      throw error;
    });
    const { socket } = opened;
    this.#sequence = 0;
    socket.on('data', (chunk: Buffer) => this.#receive(chunk));
    socket.on('close', () => {
      this.#opened = null;
      this.#noteClosed();
      for (const { reject } of this.#waiting.splice(0)) reject(new Error('the X display closed the connection'));
    });
    return opened;
  }

  #receive(chunk: Buffer) {
    this.#received = Buffer.concat([this.#received, chunk]);
    while (this.#received.length >= 32) {
      const kind = this.#received.readUInt8(0);
      const size = kind === REPLY || kind === GENERIC_EVENT ? 32 + this.#received.readUInt32LE(4) * 4 : 32;
      if (this.#received.length < size) return;
      const message = this.#received.subarray(0, size);
      this.#received = this.#received.subarray(size);
      if (kind === REPLY || kind === ERROR) this.#settle(message);
      else this.#listeners.get(kind & 0x7f)?.(message); // the rest says that the window manager has sent it
    }
  }

  #settle(message: Buffer) {
    const index = this.#waiting.findIndex(({ sequence }) => sequence === message.readUInt16LE(2));
    const done = this.#waiting.splice(0, index + 1);
    const waiting = done.pop();
    for (const { resolve } of done) resolve(message); // the display answers in order
    if (message.readUInt8(0) === REPLY) waiting?.resolve(message);
    else waiting?.reject(new Error(`X error ${message.readUInt8(1)}`));
  }
}

export function request(code: number, detail: number, words: readonly number[]): Buffer {
  const bytes = Buffer.alloc(4 + words.length * 4);
  bytes.writeUInt8(code, 0);
  bytes.writeUInt8(detail, 1);
  bytes.writeUInt16LE(1 + words.length, 2);
  for (const [index, word] of words.entries()) bytes.writeUInt32LE(word >>> 0, 4 + index * 4);
  return bytes;
}

/** For what does not consist of whole words. */
export function withBody(head: Buffer, body: Buffer): Buffer {
  const bytes = Buffer.concat([head, body, Buffer.alloc(padded(body.length) - body.length)]);
  bytes.writeUInt16LE(bytes.length / 4, 2);
  return bytes;
}
