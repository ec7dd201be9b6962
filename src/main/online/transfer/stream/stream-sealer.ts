// Seals a stream chunk by chunk while it is produced, and never holds more than one chunk of it.
import { createHash } from 'node:crypto';
import { TRANSFER_CHUNK_PLAIN_BYTES, TRANSFER_MAX_CHUNKS } from '../../../../shared/online/transfer-contract';
import { TooLargeError } from '../package/package-errors';
import { chunkAad, chunkSeq } from '../sealing/bindings';
import type { HpkeContext } from '../sealing/hpke';
import { sha256Hex } from '../sealing/keys';
import { chunkCountFor, cipherBytesFor } from './chunk-geometry';

export type SealedChunk = { index: number; ciphertext: Buffer; sha256: string };
export type SealedStream = { chunkCount: number; totalBytes: number; streamSha256: string; chunkSha256: string[] };

export class StreamSealer {
  readonly #context: HpkeContext;
  readonly #plainBytes: number;
  readonly #sink: (chunk: SealedChunk) => Promise<void>;
  readonly #buffer: Buffer;
  readonly #hash = createHash('sha256');
  readonly #digests: string[] = [];
  #filled = 0;
  #pushed = 0;

  /** The length is told in advance, because each chunk is bound to the number of all. */
  constructor(context: HpkeContext, plainBytes: number, sink: (chunk: SealedChunk) => Promise<void>) {
    if (!Number.isInteger(plainBytes) || plainBytes < 1) throw new Error('panjang aliran tidak sah');
    if (chunkCountFor(plainBytes) > TRANSFER_MAX_CHUNKS) throw new TooLargeError(plainBytes);
    this.#context = context;
    this.#plainBytes = plainBytes;
    this.#sink = sink;
    this.#buffer = Buffer.alloc(Math.min(plainBytes, TRANSFER_CHUNK_PLAIN_BYTES));
  }

  get bytesPushed() {
    return this.#pushed;
  }

  /** One at a time. */
  async push(data: Buffer): Promise<void> {
    if (this.#pushed + data.length > this.#plainBytes) throw new Error('aliran lebih panjang dari yang diumumkan');
    this.#hash.update(data);
    this.#pushed += data.length;
    for (let taken = 0; taken < data.length; ) {
      const copied = data.copy(this.#buffer, this.#filled, taken);
      taken += copied;
      this.#filled += copied;
      if (this.#filled === TRANSFER_CHUNK_PLAIN_BYTES) await this.#sealBuffer();
    }
  }

  async finish(): Promise<SealedStream> {
    if (this.#pushed < this.#plainBytes) throw new Error('aliran lebih pendek dari yang diumumkan');
    if (this.#filled > 0) await this.#sealBuffer();
    this.wipe();
    const chunkSha256 = [...this.#digests];
    return {
      chunkCount: chunkSha256.length,
      totalBytes: cipherBytesFor(this.#plainBytes),
      streamSha256: this.#hash.digest('hex'),
      chunkSha256,
    };
  }

  wipe() {
    this.#buffer.fill(0);
  }

  #sealBuffer() {
    const index = this.#digests.length;
    const aad = chunkAad(index, chunkCountFor(this.#plainBytes));
    const ciphertext = this.#context.seal(chunkSeq(index), aad, this.#buffer.subarray(0, this.#filled));
    const sha256 = sha256Hex(ciphertext);
    this.#digests.push(sha256);
    this.#filled = 0;
    return this.#sink({ index, ciphertext, sha256 });
  }
}
