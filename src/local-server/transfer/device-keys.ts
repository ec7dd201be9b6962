// The public key that each signed-in desktop has given, for others of its account to seal to.
import { createHash } from 'node:crypto';
import { createEvent } from '../../shared/base/event';
import { DEVICE_KEY_FINGERPRINT_LABEL } from '../../shared/online/transfer-contract';
import { isoTime } from '../frame/clock';
import type { Frame } from '../frame/frame';

export type DeviceKeys = ReturnType<typeof createDeviceKeys>;

function fingerprintOf(publicKey: string) {
  const hash = createHash('sha256').update(`${DEVICE_KEY_FINGERPRINT_LABEL}\0`).update(publicKey, 'base64url');
  const digits = BigInt(`0x${hash.digest('hex').slice(0, 20)}`)
    .toString(32)
    .padStart(16, '0');
  const letters = digits.replace(/./g, (digit) => '0123456789ABCDEFGHJKMNPQRSTVWXYZ'[Number.parseInt(digit, 32)]!);
  return letters.match(/.{4}/g)!.join('-');
}

export function createDeviceKeys({ database, clock, onError }: Frame) {
  database.migrate('device_keys', [
    'CREATE TABLE device_keys (loginId TEXT PRIMARY KEY, publicKey TEXT NOT NULL, registeredAt INTEGER NOT NULL)',
  ]);
  const replaced = createEvent<string>(onError);

  function of(loginId: string) {
    const row = database.get<{ publicKey: string; registeredAt: number }>(
      'SELECT * FROM device_keys WHERE loginId = ?',
      loginId,
    );
    if (!row) return null;
    const { publicKey, registeredAt } = row;
    return {
      algorithm: 'x25519',
      public_key: publicKey,
      fingerprint: fingerprintOf(publicKey),
      registered_at: isoTime(registeredAt),
    };
  }

  return Object.freeze({
    of,
    put(loginId: string, publicKey: string) {
      if (of(loginId)?.public_key !== publicKey) {
        database.run('INSERT OR REPLACE INTO device_keys VALUES (?, ?, ?)', loginId, publicKey, clock.now());
        replaced.emit(loginId);
      }
      return of(loginId)!;
    },
    remove: (loginId: string) => void database.run('DELETE FROM device_keys WHERE loginId = ?', loginId),
    onReplaced: replaced.on,
  });
}
