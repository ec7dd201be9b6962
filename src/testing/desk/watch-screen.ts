// Reads what a private screen really shows, straight from its X server: quick enough to time a single frame.
import { once } from 'node:events';
import { connect } from 'node:net';

const GET_IMAGE = 73;
const WHOLE_PIXELS = 2;
const ERROR = 0;
const REPLY = 1;

export async function watchScreen({ DISPLAY }: NodeJS.ProcessEnv) {
  const socket = connect(`/tmp/.X11-unix/X${DISPLAY?.slice(1)}`).on('error', () => {}); // it ends with the screen
  let unread: Buffer[] = [];
  socket.on('data', (part: Buffer) => unread.push(part));
  async function read(byteCount: number): Promise<Buffer> {
    while (unread.reduce((sum, { length }) => sum + length, 0) < byteCount) await once(socket, 'data');
    const bytes = Buffer.concat(unread);
    unread = [bytes.subarray(byteCount)];
    return bytes.subarray(0, byteCount);
  }
  /** Events come unasked too: every client hears that the keyboard has changed when xdotool presses its first key. */
  async function readReply(): Promise<Buffer> {
    for (;;) {
      const head = await read(32);
      if (head[0] === REPLY) return read(4 * head.readUInt32LE(4));
      if (head[0] === ERROR) throw new Error(`The screen answered with error ${head[1]}`);
    }
  }
  socket.write(Buffer.from([0x6c, 0, 11, 0, 0, 0, 0, 0, 0, 0, 0, 0])); // little-endian, version 11, no login
  const greeting = await read(4 * (await read(8)).readUInt16LE(6));
  const screenAt = 32 + Math.ceil(greeting.readUInt16LE(16) / 4) * 4 + 8 * greeting.readUInt8(21);
  const whole = {
    x: 0,
    y: 0,
    width: greeting.readUInt16LE(screenAt + 20),
    height: greeting.readUInt16LE(screenAt + 22),
  };

  return {
    /** How many pixels have this colour, such as 0xff00ff. One call at a time. */
    async count(color: number, { x, y, width, height } = whole): Promise<number> {
      const request = Buffer.alloc(20, 0xff);
      request.set([GET_IMAGE, WHOLE_PIXELS, 5, 0]);
      greeting.copy(request, 4, screenAt, screenAt + 4);
      for (const [place, value] of [x, y, width, height].entries()) request.writeUInt16LE(value, 8 + 2 * place);
      socket.write(request);
      const pixels = await readReply();
      let count = 0;
      for (let at = 0; at < pixels.length; at += 4) if (pixels.readUIntLE(at, 3) === color) count++;
      return count;
    },
    stop: () => void socket.destroy(),
  };
}
