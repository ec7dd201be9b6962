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
import { StreamSealer } from '../stream/stream-sealer';
import type { TransferContext } from '../transfer-context';
import { readServices, type SendJob, type ServiceContent } from './read-services';
import { save, tellProgress, unmark } from './records';
import { writeUploadMeta } from './upload-meta';

const MAX_PACKAGE_ATTEMPTS = 3;

function indexFilesOf({ config, cookies, files }: ServiceContent, service: number): IndexFile[] {
  const document = (part: 'config' | 'cookies', bytes: Buffer) => ({
    part,
    path: `${part}.json`,
    size: bytes.length,
    sha256: sha256Hex(bytes),
  });
  return [document('config', config), document('cookies', cookies), ...files].map(({ part, path, size, sha256 }) => ({
    service,
    part,
    path,
    size,
    sha256,
    encoding: 'identity',
  }));
}

async function seal(context: TransferContext, { record, signal }: SendJob, contents: readonly ServiceContent[]) {
  const { tmp, app } = context;
  const { localId, mode, to } = record;
  const ownId = context.ownId();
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
    save(context, localId, { phase: 'encrypting', services, importProofSha256 });

    async function push(piece: Buffer) {
      throwIfAborted(signal);
      await stream.push(piece);
      tellProgress(context, localId, 'encrypting', stream.bytesPushed, plainBytes);
    }
    await push(index);
    for (const content of contents) {
      await push(content.config);
      await push(content.cookies);
      for (const file of content.files) await streamFileVerified(file, push, signal);
    }
    const { chunkCount, totalBytes, chunkSha256, streamSha256 } = await stream.finish();

    const manifest = serializeManifest({
      v: 1,
      kind: TRANSFER_KIND,
      createdAt: context.nowIso(),
      appVersion: app.version,
      mode,
      from: { desktopClientId: ownId, name: printableLabel(context.ownName(), 100) || 'PC', platform: app.platform },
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
    save(context, localId, { phase: 'uploading', totalBytes });
  } finally {
    sealing.destroy();
    sealer?.wipe();
    for (const { config, cookies } of contents) for (const secret of [config, cookies]) secret.fill(0);
  }
}

export async function packageWithRetry(context: TransferContext, job: SendJob) {
  const { record } = job;
  const { localId } = record;
  for (let attempt = 1; ; attempt++) {
    try {
      save(context, localId, { phase: 'preparing', error: null });
      await seal(context, job, await readServices(context, job));
      break;
    } catch (error) {
      await context.tmp.remove(localId);
      if (!(error instanceof StaleFileError) || attempt === MAX_PACKAGE_ATTEMPTS) throw error;
      context.log.info('berkas berubah saat paket disusun; diulang', { localId, attempt });
    }
  }
  if (record.mode === 'copy') unmark(context, record, { wakes: true });
  context.log.info('paket transfer tersegel', { localId });
}
