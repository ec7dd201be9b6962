// Opens the chunks of a stream in order, one at a time.
import { attempt } from '../../../../shared/base/attempt';
import { refuseDamaged } from '../package/package-errors';
import { chunkAad, chunkSeq } from '../sealing/bindings';
import type { HpkeContext } from '../sealing/hpke';
import { sha256Hex } from '../sealing/keys';
import { chunkCipherSize, validChunkGeometry } from './chunk-geometry';

export type ChunkList = { chunkCount: number; totalBytes: number; chunkSha256: readonly string[] };
export type SealedSource = ChunkList & { context: HpkeContext; readChunk: (index: number) => Promise<Buffer> };

export const isValidChunkList = ({ chunkCount, totalBytes, chunkSha256 }: ChunkList) =>
  validChunkGeometry(chunkCount, totalBytes) && chunkSha256.length === chunkCount;

export const isListedChunk = ({ chunkCount, totalBytes, chunkSha256 }: ChunkList, index: number, bytes: Buffer) =>
  bytes.length === chunkCipherSize(index, chunkCount, totalBytes) && sha256Hex(bytes) === chunkSha256[index];

/** Each plaintext is wiped when the next is asked for. */
export async function* openStream(source: SealedSource): AsyncGenerator<Buffer, void> {
  const { context, chunkCount, readChunk } = source;
  if (!isValidChunkList(source)) refuseDamaged('geometri potongan tidak sah');
  for (let index = 0; index < chunkCount; index++) {
    const ciphertext = await readChunk(index);
    if (!isListedChunk(source, index, ciphertext)) refuseDamaged('potongan tidak cocok');
    const plaintext = attempt(
      () => context.open(chunkSeq(index), chunkAad(index, chunkCount), ciphertext),
      () => refuseDamaged('potongan tidak bisa dibuka'),
    );
    try {
      yield plaintext;
    } finally {
      plaintext.fill(0);
    }
  }
}
