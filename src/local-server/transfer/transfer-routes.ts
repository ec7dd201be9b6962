// What the two desktops of a transfer ask. Each sees only its own transfers, and may take only its own side's steps.
import { createHash } from 'node:crypto';
import type { Context } from 'hono';
import * as v from 'valibot';
import { TRANSFER_CHUNK_BYTES, TRANSFER_MAX_CHUNKS } from '../../shared/online/transfer-contract';
import type { TransferState } from '../../shared/online/transfer-status';
import type { Logins } from '../account/logins';
import { isoTime } from '../frame/clock';
import type { Routes } from '../frame/front-door';
import { notFound, Refusal } from '../frame/refusal';
import { readBody, readBytes } from '../frame/request-body';
import { listOf, matching, text, Uuid, whole } from '../frame/rules';
import type { ChunkFiles } from './chunk-files';
import type { DeviceKeys } from './device-keys';
import type { Envelope, Transfer, Transfers } from './transfers';

export type TransferRoutesDeps = {
  logins: Pick<Logins, 'authenticate' | 'get'>;
  keys: Pick<DeviceKeys, 'of'>;
  transfers: Transfers;
  chunks: ChunkFiles;
};

export const Key = matching(/^[\w-]{42}[AEIMQUYcgkosw048]$/);
const Creation = v.object({
  target_desktop_client_id: Uuid,
  target_key_fingerprint: text(19, 19),
  mode: v.picklist(['move', 'copy']),
  total_bytes: whole(17, Number.MAX_SAFE_INTEGER),
  chunk_count: whole(1, Number.MAX_SAFE_INTEGER),
  chunk_bytes: v.literal(TRANSFER_CHUNK_BYTES),
  chunk_sha256: listOf(matching(/^[0-9a-f]{64}$/), 1_024),
  enc: Key,
  manifest: matching(/^[\w-]{23,87382}$/),
});
const Outcome = v.variant('outcome', [
  v.object({ outcome: v.literal('accepted') }),
  v.object({ outcome: v.literal('failed'), reason: v.picklist(['decrypt_failed', 'incompatible', 'import_failed']) }),
  v.object({ outcome: v.literal('imported'), import_proof: Key }),
]);
const PATH = '/v1/desktop/transfers';
const MAX_CREATION_BYTES = 262_144;
const MAX_LISTED = 50;
const OPEN = ['uploading', 'ready', 'accepted'] as const;

const invalid = (message: string) => new Refusal(400, 'invalid_request', message);
const timeOrNull = (atMs: number | null) => (atMs === null ? null : isoTime(atMs));
const lastChunkBytes = (count: number, totalBytes: number) => totalBytes - (count - 1) * TRANSFER_CHUNK_BYTES;

function needStatus({ status }: Transfer, allowed: readonly TransferState[]) {
  if (allowed.includes(status)) return;
  if (status === 'expired') throw new Refusal(410, 'transfer_expired', 'This transfer has expired.');
  throw new Refusal(409, 'transfer_conflict', `This transfer is ${status}.`);
}

export function serveTransfers(routes: Routes, { logins, keys, transfers, chunks }: TransferRoutesDeps) {
  const callerOf = (call: Context) => logins.authenticate(call.req.header('Authorization')).login;

  function find(call: Context, side?: 'senderId' | 'targetId') {
    const { id } = callerOf(call);
    const transfer = transfers.get(call.req.param('id') ?? '');
    if (!transfer || ![transfer.senderId, transfer.targetId].includes(id)) throw notFound();
    if (side && transfer[side] !== id) throw new Refusal(403, 'forbidden', 'That is for the other computer to do.');
    return transfer;
  }

  function chunkOf(call: Context, transfer: Transfer) {
    const index = Number(call.req.param('index'));
    const sha256 = (JSON.parse(transfer.envelope!) as Envelope).chunk_sha256[index];
    if (!sha256) throw notFound();
    return { index, sha256 };
  }

  function describe(transfer: Transfer, loginId: string) {
    const { id, status, chunkCount } = transfer;
    const isIncoming = transfer.targetId === loginId;
    const missing = status === 'uploading' ? chunks.missing(id, chunkCount) : null;
    return {
      id,
      direction: isIncoming ? 'incoming' : 'outgoing',
      status,
      status_reason: transfer.reason,
      mode: transfer.mode,
      ...JSON.parse(transfer.parties),
      target_key_fingerprint: transfer.keyFingerprint,
      total_bytes: transfer.totalBytes,
      chunk_count: chunkCount,
      chunk_bytes: TRANSFER_CHUNK_BYTES,
      uploaded_chunks: missing ? chunkCount - missing.length : transfer.readyAt === null ? 0 : chunkCount,
      missing_chunks: missing,
      envelope: isIncoming && transfer.envelope ? JSON.parse(transfer.envelope) : null,
      created_at: isoTime(transfer.createdAt),
      ready_at: timeOrNull(transfer.readyAt),
      accepted_at: timeOrNull(transfer.acceptedAt),
      finished_at: timeOrNull(transfer.finishedAt),
      expires_at: isoTime(transfer.expiresAt),
      import_proof: isIncoming ? null : transfer.importProof,
    };
  }
  const answer = (call: Context, transfer: Transfer) => call.json(describe(transfer, callerOf(call).id));

  /** Whoever has lost the answer may ask for the same step again. */
  function step(
    call: Context,
    transfer: Transfer,
    from: readonly TransferState[],
    to: TransferState,
    more?: Parameters<Transfers['move']>[2],
  ) {
    if (transfer.status === to) return answer(call, transfer);
    needStatus(transfer, from);
    return answer(call, transfers.move(transfer.id, to, more));
  }

  routes.post(PATH, async (call) => {
    callerOf(call); // before a stranger's body is read
    const body = await readBody(call, Creation, MAX_CREATION_BYTES);
    const sender = callerOf(call);
    const idempotencyKey = call.req.header('Idempotency-Key');
    if (!v.is(Uuid, idempotencyKey)) throw invalid('An idempotency key is needed.');
    const known = transfers.madeBefore(sender.id, idempotencyKey);
    if (known) return answer(call, known);

    const { mode, enc, manifest, chunk_sha256, chunk_count: count, total_bytes: totalBytes } = body;
    if (count > TRANSFER_MAX_CHUNKS) throw new Refusal(413, 'transfer_too_large', 'This package is too large.');
    const lastBytes = lastChunkBytes(count, totalBytes);
    if (chunk_sha256.length !== count || lastBytes < 17 || lastBytes > TRANSFER_CHUNK_BYTES) {
      throw invalid('The chunks do not add up.');
    }
    const target = logins.get(body.target_desktop_client_id);
    if (!target || target.accountId !== sender.accountId || target.id === sender.id) {
      throw new Refusal(404, 'peer_not_found', 'This account has no such computer.');
    }
    const keyFingerprint = keys.of(target.id)?.fingerprint;
    if (!keyFingerprint) throw new Refusal(409, 'peer_key_missing', 'That computer has no key.');
    if (keyFingerprint !== body.target_key_fingerprint)
      throw new Refusal(409, 'peer_key_changed', 'That computer has another key now.');
    const offer = { idempotencyKey, keyFingerprint, mode, totalBytes, envelope: { enc, manifest, chunk_sha256 } };
    return call.json(describe(transfers.create(sender, target, offer), sender.id), 201);
  });

  routes.get(PATH, (call) => {
    const { id } = callerOf(call);
    const { direction, state, limit } = call.req.query();
    const found = transfers
      .of(id)
      .filter(({ targetId }) => !direction || (direction === 'incoming') === (targetId === id))
      .filter(({ finishedAt }) => state !== 'active' || finishedAt === null)
      .slice(0, Math.min(Math.max(1, Number(limit) || MAX_LISTED), MAX_LISTED));
    return call.json({ items: found.map((transfer) => describe(transfer, id)) });
  });
  routes.get(`${PATH}/:id`, (call) => answer(call, find(call)));

  routes.put(`${PATH}/:id/chunks/:index{[0-9]+}`, async (call) => {
    const transfer = find(call, 'senderId');
    // A refusal in the middle of an upload would reach the desktop as a broken connection.
    const bytes = await readBytes(call.env.incoming, TRANSFER_CHUNK_BYTES);
    const needUploading = () => needStatus(find(call), ['uploading']);
    needUploading();
    const { index, sha256 } = chunkOf(call, transfer);
    const { id, chunkCount, totalBytes } = transfer;
    const size = index < chunkCount - 1 ? TRANSFER_CHUNK_BYTES : lastChunkBytes(chunkCount, totalBytes);
    const digests = [call.req.header('X-HV-Chunk-SHA256'), createHash('sha256').update(bytes).digest('hex')];
    if (bytes.length !== size || digests.some((digest) => digest !== sha256)) {
      throw new Refusal(422, 'chunk_mismatch', 'This is not the chunk that was announced.');
    }
    transfers.checkRoom(bytes.length);
    await chunks.write(id, index, bytes).finally(needUploading);
    return call.body(null, 204);
  });

  routes.get(`${PATH}/:id/chunks/:index{[0-9]+}`, async (call) => {
    const transfer = find(call, 'targetId');
    const needAccepted = () => needStatus(find(call), ['accepted']);
    needAccepted();
    const { index, sha256 } = chunkOf(call, transfer);
    const bytes = await chunks.read(transfer.id, index).finally(needAccepted);
    return call.body(bytes, 200, { 'Content-Type': 'application/octet-stream', 'X-HV-Chunk-SHA256': sha256 });
  });

  routes.post(`${PATH}/:id/finalize`, (call) => {
    const transfer = find(call, 'senderId');
    if (transfer.status === 'uploading' && chunks.missing(transfer.id, transfer.chunkCount).length > 0) {
      throw new Refusal(409, 'chunks_missing', 'Some chunks have not arrived.');
    }
    return step(call, transfer, ['uploading'], 'ready');
  });
  routes.post(`${PATH}/:id/cancel`, (call) => step(call, find(call, 'senderId'), OPEN, 'canceled'));
  routes.post(`${PATH}/:id/reject`, (call) => step(call, find(call, 'targetId'), OPEN, 'rejected'));

  routes.post(`${PATH}/:id/ack`, async (call) => {
    callerOf(call);
    const body = await readBody(call, Outcome);
    const transfer = find(call, 'targetId');
    if (body.outcome === 'accepted') return step(call, transfer, ['ready'], 'accepted');
    if (body.outcome === 'failed') return step(call, transfer, OPEN, 'failed', { reason: body.reason });
    return step(call, transfer, ['accepted'], 'imported', { proof: body.import_proof });
  });
}
