// Fetches the chunks of an accepted transfer, and reads them from the disk.
import { readFile } from 'node:fs/promises';
import type { TransferApi } from '../api/transfer-api';
import type { Transfer } from '../api/wire-formats';
import { throwIfAborted } from '../cancellation';
import { refuseDamaged } from '../package/package-errors';
import type { Retry } from '../retry';
import type { TmpFolders } from '../stores/tmp-folders';
import { chunkCipherSize } from '../stream/chunk-geometry';
import { isListedChunk, openStream } from '../stream/open-stream';
import { type Walk, walkStream } from '../stream/walk-stream';
import type { TransferDeps } from '../transfer-deps';
import { chunkListOf, type Envelopes } from './envelope';

/**
 * Brings an accepted transfer to the disk and then streams it from there. downloadChunks checks
 * each chunk against the transfer's chunk list before it is kept, and walkPackage expects every
 * chunk file to be present, so it has to run second. Both stop at the next chunk once the signal
 * is aborted.
 */
export type ReadPackageDeps = Pick<TransferDeps, 'log'> & {
  api: Pick<TransferApi, 'getChunk'>;
  tmp: TmpFolders;
  envelopes: Pick<Envelopes, 'receiverOf'>;
  retry: Retry;
};

const MAX_CHUNK_DOWNLOAD_ATTEMPTS = 3;

/** Only those that are not here yet. */
export async function downloadChunks(
  { api, tmp, retry, log }: ReadPackageDeps,
  transfer: Transfer,
  signal: AbortSignal,
  onProgress: (bytes: number) => void,
) {
  const { id } = transfer;
  const list = chunkListOf(transfer);

  async function download(index: number) {
    // Two limits for two problems: retry handles requests that fail, this loop handles chunks that
    // arrive but do not match the list. After the third mismatch the package is refused as
    // damaged.
    for (let attempt = 1; attempt <= MAX_CHUNK_DOWNLOAD_ATTEMPTS; attempt++) {
      const bytes = await retry({ tries: 6, signal }, () => api.getChunk(id, index, signal));
      if (isListedChunk(list, index, bytes)) return tmp.writeChunk(id, index, bytes);
      log.warn('potongan unduhan tidak cocok; diunduh ulang', { id, index, attempt });
    }
    refuseDamaged('potongan tidak cocok');
  }

  let doneBytes = 0;
  for (let index = 0; index < list.chunkCount; index++) {
    throwIfAborted(signal);
    const present = await readFile(tmp.chunkFile(id, index)).catch(() => null);
    // A file left by an earlier run counts only if it matches, so a half-written one is fetched
    // again.
    if (!present || !isListedChunk(list, index, present)) await download(index);
    // Chunks already on the disk count too, so a resumed download quickly returns to where it
    // stopped.
    doneBytes += chunkCipherSize(index, list.chunkCount, list.totalBytes);
    onProgress(doneBytes);
  }
}

export async function walkPackage(
  { tmp, envelopes }: ReadPackageDeps,
  transfer: Transfer,
  signal: AbortSignal,
  walk: Walk,
) {
  const list = chunkListOf(transfer);
  const receiver = envelopes.receiverOf(transfer);
  function readChunk(index: number) {
    throwIfAborted(signal);
    return readFile(tmp.chunkFile(transfer.id, index));
  }
  try {
    // The await matters: without it, finally would destroy the receiver while the stream is still
    // being read.
    return await walkStream(openStream({ ...list, context: receiver, readChunk }), walk);
  } finally {
    receiver.destroy();
  }
}
