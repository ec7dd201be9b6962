// Puts together the relay for session transfer: the desktops' keys, the list of each other, and their packages.
import { join } from 'node:path';
import * as v from 'valibot';
import type { AccountService } from '../account/account-service';
import type { Login } from '../account/logins';
import { isoTime } from '../frame/clock';
import type { Frame } from '../frame/frame';
import type { Routes } from '../frame/front-door';
import { readBody } from '../frame/request-body';
import type { Hub } from '../hub/hub';
import { createChunkFiles } from './chunk-files';
import { createDeviceKeys } from './device-keys';
import { Key, serveTransfers } from './transfer-routes';
import { createTransfers } from './transfers';

export type TransferRelayDeps = {
  routes: Routes;
  account: Pick<AccountService, 'accounts' | 'logins'>;
  hub: Pick<Hub, 'devices' | 'links'>;
  folder: string;
};
export type TransferRelay = ReturnType<typeof startTransferRelay>;

const NewKey = v.object({ algorithm: v.literal('x25519'), public_key: Key });
const MAX_PEERS = 100;

export function startTransferRelay(frame: Frame, { routes, account, hub, folder }: TransferRelayDeps) {
  const { accounts, logins } = account;
  const keys = createDeviceKeys(frame);
  const chunks = createChunkFiles(join(folder, 'transfers'));
  const transfers = createTransfers(frame, chunks);
  const linkOf = (loginId: string) => hub.links.of(hub.devices.ofLogin(loginId)?.id ?? '');
  const openFor = (loginId: string) => transfers.open().filter(({ targetId }) => targetId === loginId);
  /** When each desktop's link last ended, as far as this run of the server knows. */
  const leftAt = new Map<string, number>();

  function describePeer({ id, name, platform, appVersion, createdAt }: Login) {
    const device = hub.devices.ofLogin(id);
    const online = device && linkOf(id) !== null;
    const seenAt = online ? frame.clock.now() : (leftAt.get(id) ?? createdAt);
    return { id, name, platform, app_version: appVersion, last_seen_at: isoTime(seenAt), online, key: keys.of(id) };
  }

  routes.put('/v1/desktop/keys', async (call) => {
    const { login } = logins.authenticate(call.req.header('Authorization'));
    return call.json(keys.put(login.id, (await readBody(call, NewKey)).public_key));
  });
  routes.get('/v1/desktop/peers', (call) => {
    const { login } = logins.authenticate(call.req.header('Authorization'));
    const others = logins.list(login.accountId).filter(({ id }) => id !== login.id);
    return call.json({ items: others.slice(-MAX_PEERS).map(describePeer) });
  });
  serveTransfers(routes, { logins, keys, transfers, chunks });

  transfers.onChange(({ senderId, targetId }) => {
    for (const loginId of [senderId, targetId]) linkOf(loginId)?.send({ type: 'account_changed' });
  });
  hub.links.onDown((link) => leftAt.set(link.device.loginId ?? '', frame.clock.now()));
  keys.onReplaced((loginId) => {
    for (const { id } of openFor(loginId)) transfers.move(id, 'failed', { reason: 'key_changed' });
  });
  logins.onEnded(({ login }) => {
    keys.remove(login.id);
    for (const { id, senderId, targetId } of transfers.open()) {
      if (senderId === login.id) transfers.move(id, 'canceled', { reason: 'sender_revoked' });
      if (targetId === login.id) transfers.move(id, 'failed', { reason: 'target_revoked' });
    }
  });
  accounts.onRemoving(transfers.forgetAccount);
  transfers.start();

  return Object.freeze({
    keys,
    chunks,
    transfers,
    /** For a desktop's description of itself. */
    factsOf: (loginId: string) => ({ incoming_transfers: openFor(loginId).length, device_key: keys.of(loginId) }),
  });
}
