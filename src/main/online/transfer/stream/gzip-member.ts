// Decodes one gzip member (RFC 1952) in the middle of a stream. Nothing tells its length: it ends where the
// decompressor stops taking input, and Node's own gunzip would go on into the next file.
import { crc32, createInflateRaw } from 'node:zlib';
import { refuseDamaged } from '../package/package-errors';

const GZIP_MAX_HEADER = 65_536;
const TRAILER_BYTES = 8;
const FLAGS = { headerCrc: 0x02, extra: 0x04, name: 0x08, comment: 0x10, reserved: 0xe0 };

/** Null while the header is incomplete. */
export function gzipHeaderLength(bytes: Buffer): number | null {
  if (bytes.length < 10) return null;
  const flags = bytes[3]!;
  if (bytes.readUIntBE(0, 3) !== 0x1f8b08 || flags & FLAGS.reserved) refuseDamaged('kepala gzip tidak sah');
  let end = 10;
  if (flags & FLAGS.extra) {
    if (bytes.length < end + 2) return null;
    end += 2 + bytes.readUInt16LE(end);
  }
  for (const flag of [FLAGS.name, FLAGS.comment]) {
    if (!(flags & flag)) continue;
    end = bytes.indexOf(0, end) + 1;
    if (end === 0) return null;
  }
  if (flags & FLAGS.headerCrc) end += 2;
  return end <= bytes.length ? end : null;
}

export class GzipMember {
  readonly #inflate = createInflateRaw({ chunkSize: 65_536 });
  /** Settles when the decompressor has handed out all, or has given up. */
  readonly #closed = new Promise((resolve) => this.#inflate.once('close', resolve));
  #stage: 'header' | 'body' | 'trailer' | 'finished' = 'header';
  #gathered = Buffer.alloc(0);
  #crc = 0;
  #decoded = 0;
  #isBroken = false;

  /** `onData` must not throw. */
  constructor(maxOut: number, onData: (block: Buffer) => void) {
    this.#inflate.on('error', () => {
      this.#isBroken = true;
    });
    this.#inflate.on('data', (block: Buffer) => {
      this.#decoded += block.length;
      this.#isBroken ||= this.#decoded > maxOut;
      if (this.#isBroken) return this.close();
      this.#crc = crc32(block, this.#crc);
      onData(block);
    });
  }

  get finished() {
    return this.#stage === 'finished';
  }

  /** Answers how many bytes of the input belong to this member. */
  async feed(input: Buffer): Promise<number> {
    let used = 0;
    while (used < input.length && !this.finished) {
      const rest = input.subarray(used);
      if (this.#stage === 'header') used += this.#takeHeader(rest);
      else used += this.#stage === 'body' ? await this.#takeBody(rest) : this.#takeTrailer(rest);
    }
    return used;
  }

  close() {
    this.#inflate.destroy();
  }

  #gather(input: Buffer, upTo: number) {
    const before = this.#gathered.length;
    this.#gathered = Buffer.concat([this.#gathered, input.subarray(0, upTo - before)]);
    return this.#gathered.length - before;
  }

  #takeHeader(input: Buffer) {
    const taken = this.#gather(input, GZIP_MAX_HEADER);
    const length = gzipHeaderLength(this.#gathered);
    if (length === null)
      return this.#gathered.length < GZIP_MAX_HEADER ? taken : refuseDamaged('kepala gzip terlalu panjang');
    const surplus = this.#gathered.length - length;
    this.#gathered = Buffer.alloc(0);
    this.#stage = 'body';
    return taken - surplus;
  }

  async #takeBody(input: Buffer) {
    const inflate = this.#inflate;
    const before = inflate.bytesWritten;
    await Promise.race([new Promise((resolve) => inflate.write(input, resolve)), this.#closed]);
    const used = inflate.bytesWritten - before;
    if (used < input.length && !this.#isBroken) {
      inflate.end();
      await this.#closed;
      this.#stage = 'trailer';
    }
    return this.#isBroken ? refuseDamaged('isi gzip rusak') : used;
  }

  #takeTrailer(input: Buffer) {
    const taken = this.#gather(input, TRAILER_BYTES);
    const trailer = this.#gathered;
    if (trailer.length < TRAILER_BYTES) return taken;
    if (trailer.readUInt32LE(0) !== this.#crc || trailer.readUInt32LE(4) !== this.#decoded % 2 ** 32)
      refuseDamaged('ekor gzip tidak cocok');
    this.#stage = 'finished';
    return taken;
  }
}
