// Opens what the server's record of an incoming transfer carries, with this computer's key.
import { attempt } from '../../../../shared/base/attempt';
import type { Transfer } from '../api/wire-formats';
import { type Manifest, parseManifest } from '../package/manifest';
import { refuseDamaged } from '../package/package-errors';
import { MANIFEST_SEQ, manifestAad, transferInfo } from '../sealing/bindings';
import { type HpkeContext, setupBaseReceiver } from '../sealing/hpke';
import { importProof } from '../sealing/import-proof';
import { fromBase64Url, toBase64Url } from '../sealing/keys';
import type { DeviceKeyStore } from '../stores/device-key-store';
import { type ChunkList, isValidChunkList } from '../stream/open-stream';
import type { TransferDeps } from '../transfer-deps';

export class KeyUnavailableError extends Error {
  override readonly name = 'KeyUnavailableError';
  override readonly message = 'kunci perangkat transfer tidak bisa dipakai';
}

const envelopeOf = (transfer: Transfer) => transfer.envelope ?? refuseDamaged('transfer tanpa amplop');

export function chunkListOf(transfer: Transfer): ChunkList {
  const list = {
    chunkCount: transfer.chunk_count,
    totalBytes: transfer.total_bytes,
    chunkSha256: envelopeOf(transfer).chunk_sha256,
  };
  return isValidChunkList(list) ? list : refuseDamaged('geometri potongan tidak sah');
}

export type EnvelopesDeps = Pick<TransferDeps, 'ownId' | 'now'> & { deviceKeys: Pick<DeviceKeyStore, 'load'> };
export type Envelopes = ReturnType<typeof createEnvelopes>;

export function createEnvelopes({ deviceKeys, ownId, now }: EnvelopesDeps) {
  /** The caller destroys it. */
  function receiverOf(transfer: Transfer): HpkeContext {
    const key = deviceKeys.load(ownId());
    if (!key) throw new KeyUnavailableError();
    const info = transferInfo(transfer.sender.desktop_client_id, key.desktopClientId);
    return attempt(
      () => setupBaseReceiver(fromBase64Url(envelopeOf(transfer).enc), key.privateKey, info),
      () => refuseDamaged('amplop tidak bisa dibuka'),
    );
  }

  return Object.freeze({
    canOpen: () => deviceKeys.load(ownId()) !== null,
    receiverOf,
    openManifest(transfer: Transfer): Manifest {
      const { chunkCount, totalBytes } = chunkListOf(transfer);
      const { mode, sender } = transfer;
      const receiver = receiverOf(transfer);
      try {
        const bytes = receiver.open(
          MANIFEST_SEQ,
          manifestAad(mode, chunkCount, totalBytes),
          fromBase64Url(envelopeOf(transfer).manifest),
        );
        return parseManifest(bytes, {
          senderId: sender.desktop_client_id,
          ownId: ownId() ?? '',
          mode,
          nowMs: now(),
        });
      } finally {
        receiver.destroy();
      }
    },
    importProofOf(transfer: Transfer): string {
      const receiver = receiverOf(transfer);
      const proof = importProof(receiver);
      receiver.destroy();
      const text = toBase64Url(proof);
      proof.fill(0);
      return text;
    },
  });
}
