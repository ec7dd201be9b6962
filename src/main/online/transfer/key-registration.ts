// Sees to it that the server holds this computer's public key.
import { attempt } from '../../../shared/base/attempt';
import { apiErrorMeta } from './api/api-error';
import type { OwnComputerApi } from './api/own-computer-api';
import type { OwnComputer, TransferDeps } from './transfer-deps';

/**
 * Compares the local public key with the one last confirmed by the server and uploads it when they
 * differ. ensure is the entry point and may be called often, since it returns early when nothing
 * is to be done and limits repeated uploads. What is known as registered lives in memory only.
 */
export type KeyRegistrationDeps = Pick<TransferDeps, 'ownId' | 'timers' | 'log'> &
  Pick<OwnComputer, 'deviceKeys' | 'changed'> & { api: OwnComputerApi };

const KEY_PUT_MIN_INTERVAL_MS = 300_000;

export function createKeyRegistration({ ownId, deviceKeys, api, timers, changed, log }: KeyRegistrationDeps) {
  let registered: string | null = null;
  let lastUpload: { publicKey: string; atMs: number } | null = null;

  function ownPublicKey() {
    const id = ownId();
    // undefined means that there is no key to offer, and ensure then does nothing.
    if (id === null || !deviceKeys.available()) return undefined;
    return attempt(
      () => deviceKeys.ensure(id).publicKeyB64,
      (error) => void log.warn('kunci perangkat transfer tidak bisa dibuat', apiErrorMeta(error)),
    );
  }

  function note(publicKey: string | null) {
    registered = publicKey;
    changed();
  }

  return Object.freeze({
    isRegistered: (publicKey: string) => publicKey === registered,
    /** `reported`: the key that the server says it has, when it has said so. */
    async ensure(reported?: string | null) {
      const publicKey = ownPublicKey();
      // Without a report the remembered answer is enough. With one, even null, the server's word
      // outweighs it.
      if (publicKey === undefined || (reported === undefined && registered === publicKey)) return;
      if (reported === publicKey) return note(publicKey);
      const atMs = timers.monotonicMs();
      // After an upload at 10,000 ms, a call at 200,000 is 190,000 later and returns; one at
      // 310,000 reaches the 300,000 and uploads. A different key is not held back.
      if (lastUpload?.publicKey === publicKey && atMs - lastUpload.atMs < KEY_PUT_MIN_INTERVAL_MS) return;
      // Set before the request, so overlapping calls and failed uploads are limited too.
      lastUpload = { publicKey, atMs };
      const answer = await api
        .putKey(publicKey)
        .catch((error) => log.warn('kunci perangkat transfer gagal didaftarkan', apiErrorMeta(error)));
      note(answer ? answer.public_key : null);
    },
    forget() {
      // Lets the next ensure upload at once.
      lastUpload = null;
      note(null);
    },
  });
}
