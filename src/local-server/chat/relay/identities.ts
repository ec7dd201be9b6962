// Each account's signed list of devices. The relay believes a list only as far as the identity key vouches for it.
import { createPublicKey, verify } from 'node:crypto';
import * as v from 'valibot';
import { attempt } from '../../../shared/base/attempt';
import {
  DeviceListSchema,
  fromJson,
  listToSign,
  loginToSign,
  type SignedList,
} from '../../../shared/chat/relay-protocol';
import type { Frame } from '../../frame/frame';
import { refused } from './relay-refusal';

/**
 * Takes in signed device lists, keeps the latest for each account, and answers whose a device is.
 * Both `begin` and `publish` lead to `install`, which checks the list, adds new devices and ends
 * those left out. Ending is final: a device id that has ended is refused in later lists, and its
 * row stays to give the reason at login until the account is forgotten.
 */
type DeviceEnd = 'device_revoked' | 'identity_reset';
/**
 * `endReason` is null as long as the device is listed.
 */
type Device = { id: string; chatId: string; key: string; endReason: DeviceEnd | null };
export type Identities = ReturnType<typeof createIdentities>;

/**
 * The raw hex key is wrapped as a JWK, the form in which `node:crypto` can read it. Ed25519 has
 * its own hashing, hence the null algorithm. Malformed keys count as not signed instead of
 * throwing.
 */
function isSigned(key: string, text: string, signature: string) {
  const jwk = { kty: 'OKP', crv: 'Ed25519', x: Buffer.from(key, 'hex').toString('base64url') };
  return attempt(
    () => verify(null, Buffer.from(text), createPublicKey({ key: jwk, format: 'jwk' }), Buffer.from(signature, 'hex')),
    () => false,
  );
}

export function createIdentities({ database }: Frame, onDeviceEnd: (deviceId: string, reason: DeviceEnd) => void) {
  // An ended device stays, to be told why.
  database.migrate('chat_identities', [
    `CREATE TABLE chat_identities (chatId TEXT PRIMARY KEY, version INTEGER NOT NULL, list TEXT NOT NULL);
    CREATE TABLE chat_devices (id TEXT PRIMARY KEY, chatId TEXT NOT NULL, key TEXT NOT NULL, endReason TEXT);
    CREATE INDEX chat_devices_of ON chat_devices (chatId)`,
  ]);

  const findDevice = (id: string) => database.get<Device>('SELECT * FROM chat_devices WHERE id = ?', id);

  function find(chatId: string) {
    const row = database.get<{ version: number; list: string }>(
      'SELECT * FROM chat_identities WHERE chatId = ?',
      chatId,
    );
    return row && { version: row.version, list: JSON.parse(row.list) as SignedList };
  }

  function endDevices(chatId: string, keptIds: string[], reason: DeviceEnd) {
    for (const { id } of database.all<Device>(
      'SELECT id FROM chat_devices WHERE chatId = ? AND endReason IS NULL',
      chatId,
    )) {
      // Only devices that have not ended are looked at, so the first reason stays. The row is
      // updated before the callback, which therefore finds `ownerOf` null already.
      if (keptIds.includes(id)) continue;
      database.run('UPDATE chat_devices SET endReason = ? WHERE id = ?', reason, id);
      onDeviceEnd(id, reason);
    }
  }

  function install(chatId: string, signed: SignedList, version: number, reason: DeviceEnd) {
    const read = v.safeParse(fromJson(DeviceListSchema), signed.body);
    const isSound = read.success && isSigned(signed.identityKey, listToSign(signed.body), signed.signature);
    // The signature covers the body, and the body names its account, so a list signed for one
    // account cannot be installed for another.
    if (!isSound || read.output.accountId !== chatId) throw refused('list_invalid');
    // Exactly the next version: after 3 only 4 is accepted, so an old list cannot be played back
    // and two changes at once cannot both win.
    if (read.output.version !== version) throw refused('stale');
    const { devices } = read.output;
    for (const { id, key } of devices) {
      const known = findDevice(id);
      // A known device must keep its account and its key.
      if (!known) database.insert('chat_devices', { id, chatId, key });
      else if (known.chatId !== chatId || known.key !== key || known.endReason) throw refused('list_invalid');
    }
    database.run('REPLACE INTO chat_identities VALUES (?, ?, ?)', chatId, version, JSON.stringify(signed));
    endDevices(
      chatId,
      devices.map(({ id }) => id),
      reason,
    );
  }

  return Object.freeze({
    listOf: (chatId: string) => find(chatId)?.list ?? null,
    /** Whose it is, as long as it is listed. */
    ownerOf(deviceId: string) {
      const device = findDevice(deviceId);
      return device && !device.endReason ? device.chatId : null;
    },
    /** The first list of a new identity key. */
    begin: (chatId: string, list: SignedList) => install(chatId, list, 1, 'identity_reset'),
    publish(chatId: string, list: SignedList) {
      const current = find(chatId);
      // Another identity key has to come through `begin`. An account with no list yet is refused
      // here as well.
      if (current?.list.identityKey !== list.identityKey) throw refused('list_invalid');
      install(chatId, list, current.version + 1, 'device_revoked');
    },
    checkLogin(chatId: string, deviceId: string, challenge: string, signature: string) {
      const device = findDevice(deviceId);
      if (device?.chatId !== chatId) throw refused('device_revoked');
      // Checked before the end reason, so only the holder of the device's key learns why it ended.
      // An unknown device, or one of another account, is called revoked.
      if (!isSigned(device.key, loginToSign(challenge), signature)) throw refused('signature_invalid');
      if (device.endReason) throw refused(device.endReason);
    },
    forget(chatId: string) {
      // Has to come before the deletion, as it finds the devices to report through their rows.
      endDevices(chatId, [], 'device_revoked');
      database.run('DELETE FROM chat_devices WHERE chatId = ?', chatId);
      database.run('DELETE FROM chat_identities WHERE chatId = ?', chatId);
    },
  });
}
