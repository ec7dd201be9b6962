// Brings a sealed package to the server. It can begin anywhere: the server says which chunks it still misses.
import { readFile } from 'node:fs/promises';
import { TRANSFER_CHUNK_BYTES } from '../../../../shared/online/transfer-contract';
import { ApiError, hasStatus } from '../api/api-error';
import type { TransferApi } from '../api/transfer-api';
import type { Transfer } from '../api/wire-formats';
import type { Retry } from '../retry';
import type { TmpFolders } from '../stores/tmp-folders';
import type { OutgoingRecord } from '../stores/transfer-journal';
import { chunkCipherSize } from '../stream/chunk-geometry';
import { isListedChunk } from '../stream/open-stream';
import type { Records } from './records';
import { readUploadMeta, type UploadMeta } from './upload-meta';

export type UploadDeps = {
  api: TransferApi;
  tmp: TmpFolders;
  records: Pick<Records, 'save' | 'tellProgress'>;
  retry: Retry;
};

export class LocalPackageError extends Error {
  override readonly name = 'LocalPackageError';
  override readonly message = 'paket lokal hilang atau rusak';
}

const creationOf = (record: OutgoingRecord, meta: UploadMeta) => ({
  target_desktop_client_id: record.to.desktopClientId,
  target_key_fingerprint: record.targetFingerprint,
  mode: record.mode,
  total_bytes: meta.totalBytes,
  chunk_count: meta.chunkCount,
  chunk_bytes: TRANSFER_CHUNK_BYTES,
  chunk_sha256: meta.chunkSha256,
  enc: meta.enc,
  manifest: meta.manifest,
});

/** Answers the server's record, which is no longer "uploading". */
export async function upload(
  { api, tmp, records, retry }: UploadDeps,
  localId: string,
  signal: AbortSignal,
): Promise<Transfer> {
  const meta = readUploadMeta(tmp, localId);
  if (!meta) throw new LocalPackageError();
  const { chunkCount, totalBytes, chunkSha256 } = meta;
  const ask = <T>(request: () => Promise<T>, tries = 5) => retry({ tries, signal, heedsRetryAfter: true }, request);

  const record = records.save(localId, { phase: 'uploading', totalBytes, error: null });
  const known = await ask(() =>
    record.id ? api.get(record.id) : api.create(creationOf(record, meta), record.idempotencyKey),
  );
  const id = record.id ?? known.id;
  records.save(localId, { id, status: known.status, expiresAt: known.expires_at });
  if (known.status !== 'uploading') return known;

  /** The transfer may have been closed on the server meanwhile. */
  async function lookAgain(error: unknown, whileUploading: unknown) {
    if (!hasStatus(error, 409, 410)) throw error;
    const current = await ask(() => api.get(id));
    if (current.status === 'uploading') throw whileUploading;
    return current;
  }

  const missing = known.missing_chunks ?? [...chunkSha256.keys()];
  let doneBytes = missing.reduce((rest, index) => rest - chunkCipherSize(index, chunkCount, totalBytes), totalBytes);
  for (const index of missing) {
    const bytes = await readFile(tmp.chunkFile(localId, index)).catch(() => null);
    if (!bytes || !isListedChunk(meta, index, bytes)) throw new LocalPackageError();
    try {
      await ask(() => api.putChunk(id, index, bytes, chunkSha256[index]!, signal), 6);
    } catch (error) {
      return lookAgain(error, error);
    }
    doneBytes += bytes.length;
    records.tellProgress(localId, 'uploading', doneBytes, totalBytes);
  }
  return ask(() => api.finalize(id)).catch((error) =>
    lookAgain(error, new ApiError(0, 'offline', 'unggahan belum lengkap')),
  );
}
