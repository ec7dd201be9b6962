// An account's computers as the pages show them.
import type { Logins } from '../account/logins';
import type { Hub } from '../hub/hub';
import type { ComputerView } from './contract';

export type ComputersDeps = { logins: Pick<Logins, 'list'>; hub: Pick<Hub, 'devices' | 'links' | 'inventories'> };

export function listComputers({ logins, hub }: ComputersDeps, accountId: string): ComputerView[] {
  const atHub = (deviceId: string | null) => ({
    deviceId,
    isOnline: hub.links.of(deviceId ?? '') !== null,
    inventory: hub.inventories.of(deviceId ?? ''),
  });
  const signedIn = logins.list(accountId).map(({ id, name, createdAt }) => {
    const device = hub.devices.ofLogin(id);
    return { id, name: device?.name ?? name, since: createdAt, isSignedIn: true, ...atHub(device?.id ?? null) };
  });
  const pairedByCode = hub.devices
    .list(accountId)
    .filter(({ loginId }) => loginId === null)
    .map(({ id, name, pairedAt }) => ({ id, name, since: pairedAt, isSignedIn: false, ...atHub(id) }));
  return [...signedIn, ...pairedByCode];
}
