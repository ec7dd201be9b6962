// The transfer's endpoints of the account API. Nothing is repeated here: that is for the callers to decide.
import * as v from 'valibot';
import { TRANSFER_CHUNK_BYTES, TRANSFER_MAX_CHUNKS } from '../../../../shared/online/transfer-contract';
import { Id } from '../value-rules';
import { ApiError } from './api-error';
import { type ApiAccess, type ApiRequest, askJson, MIB, sendRequest, withJson } from './request';
import {
  type Creation,
  MAX_LISTED_TRANSFERS,
  type Outcome,
  PeersSchema,
  TransferSchema,
  TransfersSchema,
} from './wire-formats';

export type TransferApi = ReturnType<typeof createTransferApi>;

const CHUNK_LIMITS = { timeoutMs: 180_000, idleMs: 60_000, maxBytes: TRANSFER_CHUNK_BYTES };
const TRANSFERS = '/v1/desktop/transfers';
const BYTES = 'application/octet-stream';

function pathOf(id: string) {
  if (!v.is(Id, id)) throw new ApiError(0, 'invalid_argument', 'id transfer tidak sah');
  return `${TRANSFERS}/${id}`;
}

function chunkPathOf(id: string, index: number) {
  if (Number.isInteger(index) && index >= 0 && index < TRANSFER_MAX_CHUNKS) return `${pathOf(id)}/chunks/${index}`;
  throw new ApiError(0, 'invalid_argument', 'indeks potongan tidak sah');
}

export function createTransferApi(access: ApiAccess) {
  const ask = <Schema extends v.GenericSchema>(
    schema: Schema,
    method: ApiRequest['method'],
    path: string,
    more: Partial<ApiRequest> = {},
  ) => askJson(access, schema, { method, path, ...more });
  const step = async (id: string, name: string, more?: Partial<ApiRequest>) =>
    ask(TransferSchema, 'POST', `${pathOf(id)}/${name}`, more);

  return Object.freeze({
    peers: async () => (await ask(PeersSchema, 'GET', '/v1/desktop/peers')).items,

    create: (body: Creation, idempotencyKey: string) =>
      ask(TransferSchema, 'POST', TRANSFERS, withJson(body, { 'idempotency-key': idempotencyKey })),
    get: async (id: string) => ask(TransferSchema, 'GET', pathOf(id)),
    /** Those to this computer that are not closed. */
    async listIncoming() {
      const path = `${TRANSFERS}?direction=incoming&state=active&limit=${MAX_LISTED_TRANSFERS}`;
      return (await ask(TransfersSchema, 'GET', path, { maxBytes: 8 * MIB })).items;
    },
    finalize: (id: string) => step(id, 'finalize'),
    ack: (id: string, outcome: Outcome) => step(id, 'ack', withJson(outcome)),
    reject: (id: string) => step(id, 'reject'),
    cancel: (id: string) => step(id, 'cancel'),

    async putChunk(id: string, index: number, body: Buffer, sha256: string, signal?: AbortSignal) {
      const headers = { 'content-type': BYTES, 'x-hv-chunk-sha256': sha256 };
      await sendRequest(access, {
        ...CHUNK_LIMITS,
        method: 'PUT',
        path: chunkPathOf(id, index),
        headers,
        body,
        signal,
      });
    },
    async getChunk(id: string, index: number, signal?: AbortSignal) {
      const path = chunkPathOf(id, index);
      return (await sendRequest(access, { ...CHUNK_LIMITS, method: 'GET', path, headers: { accept: BYTES }, signal }))
        .body;
    },
  });
}
