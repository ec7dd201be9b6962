// The desktops that the hub knows, each by a token of its own.
import { distinctName } from '../../shared/base/distinct-name';
import { createEvent } from '../../shared/base/event';
import type { Accounts } from '../account/accounts';
import type { LoginEnd, Logins } from '../account/logins';
import type { Frame } from '../frame/frame';
import { digestOf } from '../frame/secrets';

/** `loginId` is null for a device that was paired with a typed code. */
export type Device = { id: string; accountId: string; loginId: string | null; name: string; pairedAt: number };
export type DevicesDeps = { accounts: Pick<Accounts, 'onRemoving'>; logins: Pick<Logins, 'end' | 'onEnded'> };
export type Devices = ReturnType<typeof createDevices>;

const SELECT = 'SELECT id, accountId, loginId, name, pairedAt FROM devices';

export function createDevices({ database, onError }: Frame, { accounts, logins }: DevicesDeps) {
  database.migrate('devices', [
    `CREATE TABLE devices (
      id TEXT PRIMARY KEY, accountId TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE, loginId TEXT UNIQUE,
      name TEXT NOT NULL, pairedAt INTEGER NOT NULL, tokenDigest TEXT NOT NULL UNIQUE)`,
    // Those of one name, from before they got numbers.
    `UPDATE devices SET name = name || ' (' || number || ')'
      FROM (SELECT id AS same, row_number() OVER (PARTITION BY accountId, name ORDER BY rowid) AS number FROM devices)
      WHERE id = same AND number > 1`,
  ]);
  const forgotten = createEvent<{ device: Device; reason: LoginEnd }>(onError);

  const get = (id: string) => database.get<Device>(`${SELECT} WHERE id = ?`, id);
  const ofLogin = (loginId: string) => database.get<Device>(`${SELECT} WHERE loginId = ?`, loginId);
  const list = (accountId: string) => database.all<Device>(`${SELECT} WHERE accountId = ? ORDER BY rowid`, accountId);

  function forget(id: string, reason: LoginEnd = 'revoked') {
    const device = get(id);
    if (!device) return;
    database.run('DELETE FROM devices WHERE id = ?', id);
    forgotten.emit({ device, reason });
  }

  function forgetDeviceOf(loginId: string, reason: LoginEnd) {
    const device = ofLogin(loginId);
    if (device) forget(device.id, reason);
  }

  logins.onEnded(({ login, reason }) => forgetDeviceOf(login.id, reason));
  accounts.onRemoving((accountId) => {
    for (const { id } of list(accountId)) forget(id, 'account_deleted');
  });

  return Object.freeze({
    get,
    ofLogin,
    list,
    withToken: (token: string) => database.get<Device>(`${SELECT} WHERE tokenDigest = ?`, digestOf(token)),
    add(device: Device, token: string) {
      if (device.loginId) forgetDeviceOf(device.loginId, 'replaced');
      const taken = list(device.accountId).map(({ name }) => name);
      database.insert('devices', { ...device, name: distinctName(device.name, taken), tokenDigest: digestOf(token) });
    },
    /** Only the device. A desktop that is still signed in pairs again at once. */
    forget,
    /** The device and its login. */
    remove(id: string) {
      const loginId = get(id)?.loginId;
      if (loginId) logins.end(loginId, 'revoked');
      forget(id);
    },
    onForgotten: forgotten.on,
  });
}
