// What the keys of the display type.
import { request, type X11Link } from './x11-link';

/** By key: what it types alone and with Shift, and then the same in the keyboard's second layout. */
export type KeySymbols = ReadonlyMap<number, readonly number[]>;

const GET_KEYBOARD_MAPPING = 101;
const MAPPING_NOTIFY = 34;

/** Now, and whenever the person chooses other layouts. */
export async function watchSymbols(link: X11Link, listener: (symbols: KeySymbols) => void): Promise<void> {
  const { firstKey, lastKey } = await link.open();
  const keys = Array.from({ length: lastKey - firstKey + 1 }, (_, index) => index);
  const read = async () => {
    const answer = await link.ask(request(GET_KEYBOARD_MAPPING, 0, [firstKey | (keys.length << 8)]));
    const columns = Array.from({ length: answer.readUInt8(1) }, (_, column) => column);
    const symbolsOf = (key: number) =>
      columns.map((column) => answer.readUInt32LE(32 + (key * columns.length + column) * 4));
    listener(new Map(keys.map((key) => [firstKey + key, symbolsOf(key)])));
  };
  link.on(MAPPING_NOTIFY, () => void read().catch(() => {})); // a closed connection tells nothing any more
  await read();
}
