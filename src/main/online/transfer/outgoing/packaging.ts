// Makes the sealed package of a transfer, as chunk files on the disk.
import { printableLabel } from '../../../../shared/base/clean-text';
import { ApiError } from '../api/api-error';
import { throwIfAborted } from '../cancellation';
import { serializeManifest, TRANSFER_KIND } from '../package/manifest';
import { StaleFileError } from '../package/package-errors';
import { streamFileVerified } from '../package/storage-files';
import { type IndexFile, serializeStreamIndex, sizeOfAll } from '../package/stream-index';
import { MANIFEST_SEQ, manifestAad, transferInfo } from '../sealing/bindings';
import { setupBaseSender } from '../sealing/hpke';
import { importProof, importProofCommitment } from '../sealing/import-proof';
import { fromBase64Url, sha256Hex, toBase64Url } from '../sealing/keys';
import type { TmpFolders } from '../stores/tmp-folders';
import { StreamSealer } from '../stream/stream-sealer';
import type { OwnComputer, TransferDeps } from '../transfer-deps';
import { type ReadServicesDeps, readServices, type SendJob, type ServiceContent } from './read-services';
import type { Records } from './records';
import { writeUploadMeta } from './upload-meta';

export type PackagingDeps = ReadServicesDeps &
  Pick<TransferDeps, 'app' | 'ownId' | 'log'> &
  Pick<OwnComputer, 'ownName'> & { tmp: TmpFolders; records: Records; nowIso: () => string };

const MAX_PACKAGE_ATTEMPTS = 3;

function indexFilesOf({ documents, files }: ServiceContent, service: number): IndexFile[] {
  const written = documents.map(({ bytes, ...place }) => ({ ...place, size: bytes.length, sha256: sha256Hex(bytes) }));
  return [...written, ...files].map(({ part, path, size, sha256 }) => ({
    service,
    part,
    path,
    size,
    sha256,
    encoding: 'identity',
  }));
}

async function seal(deps: PackagingDeps, { record, signal }: SendJob, contents: readonly ServiceContent[]) {
  const { tmp, app, records } = deps;
  const { localId, mode, to } = record;
  const ownId = deps.ownId();
  if (ownId === null) throw new ApiError(0, 'signed_out', 'belum masuk akun');
  const files = contents.flatMap(indexFilesOf);
  const index = serializeStreamIndex({ v: 1, files });
  const plainBytes = index.length + sizeOfAll(files);

  const { enc, context: sealing } = setupBaseSender(
    fromBase64Url(record.targetPublicKey),
    transferInfo(ownId, to.desktopClientId),
  );
  let sealer: StreamSealer | undefined;
  try {
    const stream = new StreamSealer(sealing, plainBytes, (chunk) =>
      tmp.writeChunk(localId, chunk.index, chunk.ciphertext),
    );
    sealer = stream;
    // Before there is anything to upload: without it no proof could ever be checked.
    const proof = importProof(sealing);
    const importProofSha256 = importProofCommitment(proof);
    proof.fill(0);
    const services = record.services.map((service, at) => ({
      ...service,
      bytes: contents[at]!.entry.bytes,
      warnings: contents[at]!.entry.warnings,
    }));
    records.save(localId, { phase: 'encrypting', services, importProofSha256 });

    async function push(piece: Buffer) {
      throwIfAborted(signal);
      await stream.push(piece);
      records.tellProgress(localId, 'encrypting', stream.bytesPushed, plainBytes);
    }
    await push(index);
    for (const { documents, files: stored } of contents) {
      for (const { bytes } of documents) await push(bytes);
      for (const file of stored) await streamFileVerified(file, push, signal);
    }
    const { chunkCount, totalBytes, chunkSha256, streamSha256 } = await stream.finish();

    const manifest = serializeManifest({
      v: 1,
      kind: TRANSFER_KIND,
      createdAt: deps.nowIso(),
      appVersion: app.version,
      mode,
      from: { desktopClientId: ownId, name: printableLabel(deps.ownName(), 100) || 'PC', platform: app.platform },
      to: { desktopClientId: to.desktopClientId },
      services: contents.map(({ entry }) => entry),
      stream: { bytes: plainBytes, sha256: streamSha256, indexBytes: index.length },
    });
    const sealedManifest = sealing.seal(MANIFEST_SEQ, manifestAad(mode, chunkCount, totalBytes), manifest);
    writeUploadMeta(tmp, localId, {
      v: 1,
      chunkCount,
      totalBytes,
      chunkSha256,
      enc: toBase64Url(enc),
      manifest: toBase64Url(sealedManifest),
    });
    records.save(localId, { phase: 'uploading', totalBytes });
  } finally {
    sealing.destroy();
    sealer?.wipe();
    for (const { bytes } of contents.flatMap(({ documents }) => documents)) bytes.fill(0);
  }
}

export async function packageWithRetry(deps: PackagingDeps, job: SendJob) {
  const { tmp, records, log } = deps;
  const { record } = job;
  const { localId } = record;
  for (let attempt = 1; ; attempt++) {
    try {
      records.save(localId, { phase: 'preparing', error: null });
      await seal(deps, job, await readServices(deps, job));
      break;
    } catch (error) {
      await tmp.remove(localId);
      if (!(error instanceof StaleFileError) || attempt === MAX_PACKAGE_ATTEMPTS) throw error;
      log.info('berkas berubah saat paket disusun; diulang', { localId, attempt });
    }
  }
  if (record.mode === 'copy') records.unmark(record, { wakes: true });
  log.info('paket transfer tersegel', { localId });
}
