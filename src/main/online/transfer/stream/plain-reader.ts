// Reads opened chunks as one run of bytes, and hashes all that it hands out.
import { createHash } from 'node:crypto';
import { refuseDamaged } from '../package/package-errors';

export class PlainReader {
  readonly #source: AsyncIterator<Buffer, void>;
  readonly #hash = createHash('sha256');
  #rest: Buffer = Buffer.alloc(0);
  #consumed = 0;

  constructor(source: AsyncIterator<Buffer, void>) {
    this.#source = source;
  }

  get bytesConsumed() {
    return this.#consumed;
  }

  /** What is unread of the current chunk; null at the end. */
  async peek(): Promise<Buffer | null> {
    while (this.#rest.length === 0) {
      const next = await this.#source.next();
      if (next.done) return null;
      this.#rest = next.value;
    }
    return this.#rest;
  }

  /** At least one byte, at most so many. */
  async need(maxBytes: number): Promise<Buffer> {
    return ((await this.peek()) ?? refuseDamaged('aliran berakhir terlalu cepat')).subarray(0, maxBytes);
  }

  advance(count: number) {
    this.#hash.update(this.#rest.subarray(0, count));
    this.#rest = this.#rest.subarray(count);
    this.#consumed += count;
  }

  async readExact(count: number): Promise<Buffer> {
    const bytes = Buffer.alloc(count);
    for (let filled = 0; filled < count; ) {
      const copied = (await this.need(count - filled)).copy(bytes, filled);
      this.advance(copied);
      filled += copied;
    }
    return bytes;
  }

  async atEnd() {
    return (await this.peek()) === null;
  }

  digest() {
    return this.#hash.copy().digest('hex');
  }
}
