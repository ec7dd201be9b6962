// How a stream is cut: every chunk is full but the last, and each gains a tag when it is sealed.
import {
  TRANSFER_CHUNK_BYTES,
  TRANSFER_CHUNK_PLAIN_BYTES,
  TRANSFER_MAX_CHUNKS,
} from '../../../../shared/online/transfer-contract';
import { AEAD_TAG_BYTES } from '../sealing/hpke';

export const chunkCountFor = (plainBytes: number) => Math.max(1, Math.ceil(plainBytes / TRANSFER_CHUNK_PLAIN_BYTES));
export const cipherBytesFor = (plainBytes: number) => plainBytes + AEAD_TAG_BYTES * chunkCountFor(plainBytes);

export const chunkCipherSize = (index: number, chunkCount: number, totalBytes: number) =>
  index < chunkCount - 1 ? TRANSFER_CHUNK_BYTES : totalBytes - (chunkCount - 1) * TRANSFER_CHUNK_BYTES;

export function validChunkGeometry(chunkCount: number, totalBytes: number): boolean {
  if (!Number.isInteger(chunkCount) || !Number.isInteger(totalBytes)) return false;
  const lastBytes = chunkCipherSize(chunkCount - 1, chunkCount, totalBytes);
  return (
    chunkCount >= 1 &&
    chunkCount <= TRANSFER_MAX_CHUNKS &&
    lastBytes > AEAD_TAG_BYTES &&
    lastBytes <= TRANSFER_CHUNK_BYTES
  );
}
