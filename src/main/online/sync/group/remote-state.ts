// Fetches the group's document, opens it and checks it.
import type { Logger } from '../../../base/logging/log';
import { errorCode } from '../document/apply-error';
import { parseSyncDoc } from '../document/parse-doc';
import type { SyncDoc } from '../document/sync-doc';
import type { SyncApi } from './sync-api';
import { type Failed, failed } from './sync-failure';
import type { SyncKeys } from './sync-keys';
import { decryptSyncPayload } from './sync-payload';

export type RemoteState = {
  readonly version: number;
  readonly doc: SyncDoc | null;
  /** The hub's clock when it answered, and when it stored the document. */
  readonly serverDate: number | null;
  readonly updatedAt: number | null;
};
export type Fetched = { ok: true; remote: RemoteState; notFound: boolean } | Failed;

export const NO_REMOTE: RemoteState = { version: 0, doc: null, serverDate: null, updatedAt: null };

export async function fetchRemoteState(api: Pick<SyncApi, 'get'>, keys: SyncKeys, log: Logger): Promise<Fetched> {
  const answer = await api.get();
  if (!answer.ok) {
    if (answer.status === 'not_found') return { ok: true, remote: NO_REMOTE, notFound: true };
    return failed(answer.code, { retryAfterMs: answer.retryAfterMs });
  }

  const { version, ciphertext, nonce, serverDate, updatedAt } = answer.blob;
  let json: string;
  try {
    json = decryptSyncPayload(ciphertext, nonce, keys);
  } catch (error) {
    log.warn('dokumen sinkron tidak bisa didekripsi', { error: errorCode(error) });
    return failed('decrypt');
  }
  const parsed = parseSyncDoc(json);
  if (!parsed.ok) {
    log.warn('dokumen sinkron tidak bisa dibaca', { reason: parsed.reason });
    return failed(parsed.reason === 'newer' ? 'newer' : 'decrypt');
  }
  const remote = { version, doc: parsed.doc, serverDate, updatedAt: Date.parse(updatedAt) || null };
  return { ok: true, remote, notFound: false };
}
