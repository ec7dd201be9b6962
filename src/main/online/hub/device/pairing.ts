// Pairs this computer by a code that the user typed or that the account fetched, one pairing at a time.
import { randomBytes } from 'node:crypto';
import { printableLabel } from '../../../../shared/base/clean-text';
import type { Lang } from '../../../../shared/base/language';
import type { HubDevice, PairResult } from '../../../../shared/online/hub-status';
import type { Logger } from '../../../base/logging/log';
import type { TextParams } from '../../../base/texts/text-lookup';
import { type HubTextKey, hubText } from '../texts/hub-texts';
import type { PairedDevice } from './paired-device';
import type { PairingAnswer, PairResponse } from './pairing-request';

/**
 * Limits how long a repeated try counts as the same one. After that the code gets a fresh nonce.
 */
const PAIR_NONCE_TTL_MS = 10 * 60_000;
/** Ten letters and digits, without those that look alike: I, O, 0 and 1. */
const CODE = /^([A-HJ-NP-Z2-9]{5})([A-HJ-NP-Z2-9]{5})$/;
const SEPARATORS = /[- \t\u2010\u2013\u00A0]/g;

/**
 * Gives the one spelling under which a code is sent and its nonce is kept: "abcde – fghjk" becomes
 * "ABCDE-FGHJK". Anything that is not exactly ten allowed characters after the separators are
 * removed gives null, and so does a value that is no string or is longer than 64 characters as
 * typed.
 */
export function normalizePairingCode(typed: unknown): string | null {
  if (typeof typed !== 'string' || typed.length > 64) return null;
  return CODE.exec(typed.toUpperCase().replace(SEPARATORS, ''))?.slice(1).join('-') ?? null;
}

export type PairingDeps = {
  device: Pick<PairedDevice, 'isPaired' | 'adopt'>;
  request(code: string, nonce: string): Promise<PairingAnswer>;
  onPaired(): void;
  ownerMismatch(): boolean;
  hasKeyring(): boolean;
  isInsecure: boolean;
  platform: string;
  lang(): Lang;
  now(): number;
  log: Logger;
};

/**
 * Keeps two things between calls: the nonce of each code still being tried, and the end of the
 * queue. Both returned functions share them, so a typed code and an account code never overlap.
 */
export function createPairing(deps: PairingDeps) {
  const { device, lang, now, log } = deps;
  const nonces = new Map<string, { nonce: string; at: number }>();
  let last: Promise<unknown> = Promise.resolve();

  function refuse(error: string, key: HubTextKey, params?: TextParams): PairResult {
    return { ok: false, error, message: hubText(lang(), key, params) };
  }

  // A second try within ten minutes gets the nonce of the first, and `at` is not renewed by it.
  // Entries from the future are dropped too, since after the clock was set back they would
  // otherwise live too long. Nothing here awaits, so the entry read at the end is there.
  function pairNonceFor(code: string): string {
    for (const [known, { at }] of nonces) if (at > now() || now() - at >= PAIR_NONCE_TTL_MS) nonces.delete(known);
    if (!nonces.has(code)) nonces.set(code, { nonce: randomBytes(32).toString('base64url'), at: now() });
    return nonces.get(code)!.nonce;
  }

  // The account is recorded with both of its ids or not at all; spreading null adds no fields. If
  // `device.adopt` throws, `onPaired` is not called and the error goes to the `catch` in `inTurn`.
  function adopt(response: PairResponse, isAccountCode: boolean): HubDevice {
    const { account_id: accountId, desktop_client_id: desktopClientId } = response;
    const account = accountId && desktopClientId ? { accountId, desktopClientId } : null;
    // A warning only: the device is paired all the same, just without an account.
    if (isAccountCode && !account) log.warn('klaim pairing akun tanpa account_id/desktop_client_id (hub lama?)');
    const record: HubDevice = Object.freeze({
      deviceId: response.device_id,
      name: printableLabel(response.name, 256),
      userRef: printableLabel(response.user_ref, 512),
      pairedAt: new Date(now()).toISOString(),
      ...account,
    });
    device.adopt(record, response.token);
    deps.onPaired();
    return record;
  }

  async function doPair(typed: string, isAccountCode: boolean): Promise<PairResult> {
    // All that can be refused here is refused before the code is used up.
    if (deps.ownerMismatch()) {
      log.warn('pairing ditolak: pemilik data lokal belum diputuskan');
      return refuse('server', 'err.ownerMismatch');
    }
    // An account code passes even if a device is paired, which is what lets `pairAccount` replace
    // it.
    if (!isAccountCode && device.isPaired()) return refuse('already_paired', 'pair.alreadyPaired');
    const code = normalizePairingCode(typed);
    if (!code) return refuse('invalid_code', 'pair.invalidCode');
    if (!deps.hasKeyring()) {
      log.warn('pairing ditolak: penyimpanan kunci aman OS tidak tersedia');
      return refuse('secure_storage', deps.platform === 'linux' ? 'pair.noKeyringLinux' : 'pair.noKeyring');
    }
    if (deps.isInsecure) return refuse('server', 'err.insecureUrl');

    // From here on the hub may have used the code up, even if its answer gets lost.
    const answer = await deps.request(code, pairNonceFor(code));
    switch (answer.kind) {
      case 'ok':
        // Success is the only answer that forgets the nonce. After the others it stays, so the
        // same code typed again is sent with the same nonce and the hub can tell a repetition from
        // a new claim.
        nonces.delete(code);
        return { ok: true, device: adopt(answer.response, isAccountCode) };
      case 'invalid_code':
        log.info('pairing ditolak: kode tidak valid');
        return refuse('invalid_code', 'pair.invalidCode');
      case 'rate_limited':
        log.warn('pairing dibatasi hub', { seconds: answer.seconds });
        return refuse('rate_limited', 'pair.rateLimited', { seconds: answer.seconds });
      case 'server':
        log.warn('pairing gagal di hub', { status: answer.status });
        return refuse('server', 'pair.server', { status: answer.status });
      case 'bad_response':
        log.warn('jawaban pairing hub tidak dikenali');
        return refuse('server', 'pair.badResponse');
      case 'network':
        // The message comes from whatever was thrown and may have any length, so the log gets 200
        // characters at most.
        log.warn('pairing gagal: jaringan', { message: answer.message.slice(0, 200) });
        return refuse('network', 'pair.network');
    }
  }

  // Starts `doPair` only after the previous pairing has settled, so that its check of `isPaired`
  // sees what that one adopted. The `catch` belongs to the chain itself: `last` never rejects, and
  // one failure cannot block the pairings after it.
  function inTurn(code: string, isAccountCode: boolean): Promise<PairResult> {
    const result = last
      .then(() => doPair(code, isAccountCode))
      .catch((err) => {
        log.error('pairing gagal tak terduga', { err });
        return refuse('server', 'pair.badResponse');
      });
    last = result;
    return result;
  }

  return Object.freeze({
    pair: (code: string) => inTurn(code, false),
    /** Replaces a device that is paired already, but only once the hub has taken the new code. */
    pairAccount: (code: string) => inTurn(code, true),
  });
}
