// Goes through an opened stream file by file, and checks every size and digest on the way.
import { createHash } from 'node:crypto';
import type { Manifest } from '../package/manifest';
import { refuseDamaged } from '../package/package-errors';
import { DOCUMENTS, isDocument } from '../package/paths';
import { type IndexFile, parseStreamIndex } from '../package/stream-index';
import { GzipMember } from './gzip-member';
import { PlainReader } from './plain-reader';

export type FileWriter = {
  /** The bytes are valid only until it has answered. */
  write(bytes: Buffer): Promise<void>;
  close(): Promise<void>;
  abort(): Promise<void>;
};
export type Walk = {
  manifest: Pick<Manifest, 'services' | 'stream'>;
  /** Without it, stored files are only checked. */
  writerFor?: ((file: IndexFile) => Promise<FileWriter>) | undefined;
  onProgress?: (bytesRead: number) => void;
};

/** Deflate can grow a thousandfold, and what one piece gives waits in memory. */
const GZIP_PIECE_BYTES = 16_384;

export const memoryKey = (service: number, document: keyof typeof DOCUMENTS) => keyOf(service, DOCUMENTS[document]);
const keyOf = (service: number, path: string) => `${service}/${path}`;

async function* contentOf(reader: PlainReader, { encoding, size }: IndexFile): AsyncGenerator<Buffer> {
  if (encoding === 'identity') {
    for (let left = size; left > 0; ) {
      const piece = await reader.need(left);
      reader.advance(piece.length);
      left -= piece.length;
      yield piece;
    }
    return;
  }
  const blocks: Buffer[] = [];
  const member = new GzipMember(size, (block) => blocks.push(block));
  try {
    while (!member.finished) {
      reader.advance(await member.feed(await reader.need(GZIP_PIECE_BYTES)));
      yield* blocks.splice(0);
    }
  } finally {
    member.close();
  }
}

export async function walkStream(chunks: AsyncGenerator<Buffer, void>, { manifest, writerFor, onProgress }: Walk) {
  const { stream } = manifest;
  const reader = new PlainReader(chunks);
  /** The documents of each service, by `memoryKey`. */
  const memory = new Map<string, Buffer>();

  async function readFile(file: IndexFile, take: (piece: Buffer) => unknown) {
    const hash = createHash('sha256');
    let size = 0;
    for await (const piece of contentOf(reader, file)) {
      hash.update(piece);
      size += piece.length;
      await take(piece);
      onProgress?.(reader.bytesConsumed);
    }
    if (size !== file.size || hash.digest('hex') !== file.sha256) refuseDamaged('berkas tidak cocok dengan indeks');
  }

  async function keep(file: IndexFile, key: string) {
    const bytes = Buffer.alloc(file.size);
    let filled = 0;
    await readFile(file, (piece) => (filled += piece.copy(bytes, filled)));
    memory.set(key, bytes);
  }

  async function store(file: IndexFile) {
    const writer = await writerFor?.(file);
    try {
      await readFile(file, (piece) => writer?.write(piece));
      await writer?.close();
    } catch (error) {
      await writer?.abort().catch(() => {});
      throw error;
    }
  }

  try {
    const index = parseStreamIndex(await reader.readExact(stream.indexBytes), manifest);
    for (const file of index.files) {
      const { service, path } = file;
      await (isDocument(path) ? keep(file, keyOf(service, path)) : store(file));
    }
    const isWhole =
      (await reader.atEnd()) && reader.bytesConsumed === stream.bytes && reader.digest() === stream.sha256;
    return isWhole ? { index, memory } : refuseDamaged('aliran tidak cocok dengan manifest');
  } finally {
    await chunks.return();
  }
}
