// The transfer's endpoints of the account API. Nothing is repeated here: that is for the callers to decide.
import * as v from 'valibot';
import { TRANSFER_CHUNK_BYTES, TRANSFER_MAX_CHUNKS } from '../../../../shared/online/transfer-contract';
import { DeviceKeySchema } from '../../account/api/wire-formats';
import { Id, parseJsonAs } from '../value-rules';
import { ApiError } from './api-error';
import { type ApiAccess, type ApiRequest, sendRequest } from './request';
import {
  type Creation,
  MAX_LISTED_TRANSFERS,
  MeTransferSchema,
  type Outcome,
  PeersSchema,
  TransferSchema,
  TransfersSchema,
} from './wire-formats';

export type TransferApi = ReturnType<typeof createTransferApi>;

const MIB = 1_024 * 1_024;
const JSON_LIMITS = { timeoutMs: 20_000, idleMs: 20_000, maxBytes: MIB };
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

const withJson = (value: unknown, headers: ApiRequest['headers'] = {}) => ({
  body: JSON.stringify(value),
  headers: { 'content-type': 'application/json', ...headers },
});

export function createTransferApi(access: ApiAccess) {
  async function ask<Schema extends v.GenericSchema>(
    schema: Schema,
    method: ApiRequest['method'],
    path: string,
    more: Partial<ApiRequest> = {},
  ) {
    const { status, body } = await sendRequest(access, { ...JSON_LIMITS, method, path, ...more });
    const answer = parseJsonAs(schema, body);
    if (answer === null) throw new ApiError(status, 'bad_response', 'jawaban api tidak sesuai kontrak');
    return answer;
  }
  const step = async (id: string, name: string, more?: Partial<ApiRequest>) =>
    ask(TransferSchema, 'POST', `${pathOf(id)}/${name}`, more);

  return Object.freeze({
    me: () => ask(MeTransferSchema, 'GET', '/v1/desktop/me'),
    putKey: (publicKey: string) =>
      ask(DeviceKeySchema, 'PUT', '/v1/desktop/keys', withJson({ algorithm: 'x25519', public_key: publicKey })),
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
