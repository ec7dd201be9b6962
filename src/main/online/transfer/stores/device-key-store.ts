// This computer's key pair, to which others seal their packages. It belongs to one sign-in, and lies sealed on the disk.
import { existsSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import * as v from 'valibot';
import type { Secrets } from '../../../../host/api';
import { attempt } from '../../../../shared/base/attempt';
import { errName } from '../../../../shared/base/error-name';
import type { Logger } from '../../../base/logging/log';
import { writeAtomic } from '../../../base/storage/atomic-write';
import {
  deviceKeyFingerprint,
  fromBase64Url,
  generateRawKeyPair,
  publicKeyFromPrivate,
  toBase64Url,
} from '../sealing/keys';
import { Id, Key, parseJsonAs, text } from '../value-rules';

/**
 * The private key is the very buffer that the store caches, so after `remove` whoever still holds
 * it sees zeros.
 */
export type DeviceKey = { desktopClientId: string; privateKey: Buffer; publicKeyB64: string; fingerprint: string };
export type DeviceKeyStore = ReturnType<typeof createDeviceKeyStore>;
export type DeviceKeyStoreDeps = {
  folder: string;
  secrets: Pick<Secrets, 'isAvailable' | 'encrypt' | 'decrypt'>;
  log: Logger;
  now: () => number;
};

export const DEVICE_KEY_FILE = 'device-key.bin';
const DeviceKeyRecordSchema = v.object({
  v: v.literal(1),
  desktopClientId: Id,
  privateKey: Key,
  publicKey: Key,
  createdAt: text(1, 64),
});

/**
 * The public key and the fingerprint are always derived from the private key, so the three cannot
 * disagree.
 */
function keyOf(desktopClientId: string, privateKey: Buffer): DeviceKey {
  const publicKey = publicKeyFromPrivate(privateKey);
  return {
    desktopClientId,
    privateKey,
    publicKeyB64: toBase64Url(publicKey),
    fingerprint: deviceKeyFingerprint(publicKey),
  };
}

export function createDeviceKeyStore({ folder, secrets, log, now }: DeviceKeyStoreDeps) {
  const path = join(folder, DEVICE_KEY_FILE);
  let cached: DeviceKey | null = null;

  // A keyring that throws when asked counts as not available.
  const available = () =>
    attempt(
      () => secrets.isAvailable(),
      () => false,
    );

  function readRecord() {
    try {
      // A file that cannot be read, decrypted or parsed gives null like a missing one, and
      // `ensure` then writes a new pair over it.
      return parseJsonAs(DeviceKeyRecordSchema, secrets.decrypt(readFileSync(path)));
    } catch (error) {
      log.warn('kunci perangkat transfer tidak bisa dibuka; pasangan baru akan dibuat', { errName: errName(error) });
      return null;
    }
  }

  /** Signed out, there is none. */
  function load(desktopClientId: string | null): DeviceKey | null {
    if (desktopClientId === null) return null;
    // A hit needs neither the keyring nor the disk.
    if (cached?.desktopClientId === desktopClientId) return cached;
    const record = available() && existsSync(path) ? readRecord() : null;
    // Covers two cases at once: no record, and a record that belongs to another sign-in.
    if (record?.desktopClientId !== desktopClientId) return null;
    const key = keyOf(desktopClientId, fromBase64Url(record.privateKey));
    // The stored public key serves as a check: if it does not match the one derived from the
    // private key, the record is not used.
    if (key.publicKeyB64 !== record.publicKey) return null;
    cached = key;
    return key;
  }

  function create(desktopClientId: string): DeviceKey {
    // Without the keyring `load` finds nothing on the disk either, so `ensure` arrives here even
    // when a good file exists. Throwing leaves that file as it is, and no key is ever written
    // unsealed.
    if (!available()) throw new Error('keyring OS tidak tersedia');
    const key = keyOf(desktopClientId, generateRawKeyPair().privateKey);
    const record = {
      v: 1,
      desktopClientId,
      privateKey: toBase64Url(key.privateKey),
      publicKey: key.publicKeyB64,
      createdAt: new Date(now()).toISOString(),
    };
    // The file comes before the cache. If the write throws, no key is handed out that the next
    // start could not find again.
    writeAtomic(path, secrets.encrypt(JSON.stringify(record)));
    cached = key;
    log.info('kunci perangkat transfer dibuat');
    return key;
  }

  return Object.freeze({
    available,
    load,
    // Keeps the pair while the same sign-in asks; for another one the single file is overwritten.
    ensure: (desktopClientId: string) => load(desktopClientId) ?? create(desktopClientId),
    /** Throws when the file is still there. */
    remove() {
      // The memory is cleared first, so the key is gone from there even if deleting the file
      // throws.
      cached?.privateKey.fill(0);
      cached = null;
      rmSync(path, { force: true });
    },
  });
}
