// Values that travel between pages and the core are copied as data. JSON alone would turn `undefined` into null and
// lose bytes and dates, so those are marked: {"$": kind, "v": value}. Both sides use this file.
type Mark = { $: string; v?: unknown };

const DEEPEST = 200; // deeper than any real message; a value that contains itself ends here

export function pack(value: unknown, depth = 0): unknown {
  if (value === null || typeof value === 'string' || typeof value === 'boolean') return value;
  if (value === undefined) return { $: 'undefined' };
  if (typeof value === 'number') {
    const isPlain = Number.isFinite(value) && !Object.is(value, -0);
    return isPlain ? value : { $: 'number', v: Object.is(value, -0) ? '-0' : String(value) };
  }
  if (typeof value === 'bigint') return { $: 'bigint', v: String(value) };
  if (typeof value !== 'object' || depth > DEEPEST) throw new TypeError(`a ${typeof value} cannot be copied`);
  if (Array.isArray(value)) return Array.from(value, (item) => pack(item, depth + 1));
  if (value instanceof Date) return { $: 'date', v: value.getTime() };
  if (value instanceof ArrayBuffer) return { $: 'bytes', v: toBase64(new Uint8Array(value)) };
  if (ArrayBuffer.isView(value)) {
    return { $: 'bytes', v: toBase64(new Uint8Array(value.buffer, value.byteOffset, value.byteLength)) };
  }
  const copy: Record<string, unknown> = {};
  for (const [key, item] of Object.entries(value)) copy[key] = pack(item, depth + 1);
  return '$' in copy ? { $: 'object', v: copy } : copy;
}

export function unpack(packed: unknown): unknown {
  if (typeof packed !== 'object' || packed === null) return packed;
  if (Array.isArray(packed)) return packed.map(unpack);
  if ('$' in packed) return unpackMark(packed as Mark);
  return unpackEntries(packed);
}

function unpackMark({ $: kind, v: value }: Mark): unknown {
  if (kind === 'undefined') return undefined;
  if (kind === 'number') return Number(value);
  if (kind === 'bigint') return BigInt(String(value));
  if (kind === 'date') return new Date(Number(value));
  if (kind === 'bytes') return fromBase64(String(value));
  if (kind === 'object' && typeof value === 'object' && value !== null) return unpackEntries(value);
  throw new TypeError('not a copied value');
}

function unpackEntries(packed: object): Record<string, unknown> {
  const value: Record<string, unknown> = {};
  for (const [key, item] of Object.entries(packed)) {
    // A key like "__proto__" must stay data.
    Object.defineProperty(value, key, { value: unpack(item), enumerable: true, configurable: true, writable: true });
  }
  return value;
}

const CHUNK = 0x8000; // as many arguments as a call surely takes

function toBase64(bytes: Uint8Array): string {
  let text = '';
  for (let at = 0; at < bytes.length; at += CHUNK) text += String.fromCharCode(...bytes.subarray(at, at + CHUNK));
  return btoa(text);
}

function fromBase64(text: string): Uint8Array {
  return Uint8Array.from(atob(text), (character) => character.charCodeAt(0));
}
