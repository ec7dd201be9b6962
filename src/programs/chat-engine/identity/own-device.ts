// This device's keys, and how it becomes the first device of an identity.
import type { AccountRecord, DeviceList } from '../../../shared/chat/relay-protocol';
import type { CorePipe } from '../core-pipe';
import { EngineError, forbidden, ignoreRefusal } from '../engine-error';
import type { RelayLink } from '../relay/relay-link';
import type { Store } from '../store/store';
import { type Certificate, certify, signList } from './certificates';
import type { Directory } from './directory';
import { type KeyPair, newId, newKeyPair } from './signatures';

export type Device = {
  certificate: Certificate;
  keys: KeyPair;
  /** The account's identity key. It never leaves the device that made it. */
  identity: KeyPair | null;
};
export type OwnDevice = ReturnType<typeof createOwnDevice>;
export type OwnDeviceDeps = {
  accountId: string;
  store: Store;
  relay: Pick<RelayLink, 'ask' | 'connect' | 'logIn' | 'revive' | 'hasEnded'>;
  directory: Pick<Directory, 'trust'>;
  getToken: CorePipe['getToken'];
  /** The device gives up its former keys. Called inside the transaction. */
  onReplaced: () => void;
};

export function createOwnDevice({ accountId, store, relay, directory, getToken, onReplaced }: OwnDeviceDeps) {
  const current = store.value<Device | null>('device', null);
  /** Saved before the relay hears of it: if the answer is lost, the next connection shows whether it was taken. */
  const candidate = store.value<{ device: Device; list: DeviceList } | null>('candidate', null);

  const lastLogin = store.value<string | null>('last login', null);

  function adopt(device: Device, list: DeviceList) {
    store.atomically(() => {
      if (current.get()) onReplaced();
      current.set(device);
      candidate.set(null);
      directory.trust(accountId, device.certificate.identityKey, list);
    });
    relay.revive();
  }

  async function logIn() {
    const device = current.get();
    if (!device || relay.hasEnded) return;
    const login = { previous: lastLogin.get(), name: newId() };
    lastLogin.set(login.name); // first: a copy that is told of another one comes back under a name that nobody knows
    await relay.logIn(device.certificate.deviceId, device.keys, login);
  }

  return Object.freeze({
    get: current.get,
    require() {
      const device = current.get();
      if (!device) throw new EngineError('not_enrolled');
      return device;
    },
    adopt,
    logIn,
    resume({ list }: AccountRecord) {
      const waiting = candidate.get();
      if (waiting && waiting.device.certificate.identityKey === list?.identityKey) adopt(waiting.device, waiting.list);
    },
    /** Makes a new identity key with this device as its only one. */
    async register(label: string, isReset: boolean) {
      const before = current.get();
      if (before && !isReset) throw forbidden('account_has_identity');
      await relay.connect();
      const resumed = current.get();
      if (resumed && resumed !== before) return resumed.certificate.deviceId;
      const token = await getToken(isReset ? 'chat.reset' : 'chat.enroll');

      const [identity, keys, deviceId] = [newKeyPair(), newKeyPair(), newId()];
      const certificate = certify(identity, { accountId, deviceId, deviceKey: keys.publicKey, since: 1 });
      const list = {
        accountId,
        version: 1,
        devices: [{ id: deviceId, key: keys.publicKey, label, addedAt: Date.now() }],
      };
      const device = { certificate, keys, identity };
      candidate.set({ device, list });
      await relay.ask('register', { token, isReset, list: signList(identity, list) });
      adopt(device, list);
      // Registered it is, also when the connection is lost just now.
      await logIn().catch(ignoreRefusal);
      return deviceId;
    },
  });
}
