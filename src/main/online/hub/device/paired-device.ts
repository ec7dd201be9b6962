// Who this computer is to the hub, from a pairing until it is forgotten.
import { attempt } from '../../../../shared/base/attempt';
import { createEvent } from '../../../../shared/base/event';
import type { HubDevice } from '../../../../shared/online/hub-status';
import type { Logger } from '../../../base/logging/log';
import type { CredentialLoadResult, CredentialStore, Credentials } from './credential-store';

export type PairedDeviceDeps = {
  store: CredentialStore;
  /** What one assistant was allowed, the next is not. */
  resetAiPermissions(): void;
  log: Logger;
};
export type PairedDevice = ReturnType<typeof createPairedDevice>;

export function createPairedDevice({ store, resetAiPermissions, log }: PairedDeviceDeps) {
  const ending = createEvent<void>((err) => log.error('pekerjaan pairing lama gagal diakhiri', { err }));
  let record = store.exists() ? store.loadDevice() : null;
  let credentials: Credentials | null = null;
  let isUnsaved = false;

  function saveRecord(device: HubDevice) {
    record = device;
    attempt(
      () => store.saveDevice(device),
      (err) => log.warn('info perangkat gagal disimpan', { err }),
    );
  }

  return Object.freeze({
    /** A pairing ends or gives way to another. Nothing that was under way for it may go on. */
    onEnding: ending.on,
    record: () => record,
    /** Null until they were read. */
    credentials: () => credentials,
    isPaired: () => credentials !== null || store.exists(),
    /** The credentials last only as long as this run. */
    credentialsUnsaved: () => isUnsaved,

    read(): CredentialLoadResult['status'] {
      if (credentials) return 'ok';
      const loaded = store.load();
      if (loaded.status === 'missing') record = null;
      if (loaded.status !== 'ok') return loaded.status;
      credentials = loaded.credentials;
      const { deviceId } = credentials;
      if (record?.deviceId !== deviceId)
        record = { deviceId, name: '', userRef: '', pairedAt: store.credentialsTime() };
      return 'ok';
    },

    adopt(next: HubDevice, token: string): void {
      ending.emit();
      // Two devices without an account may belong to anybody.
      const isSameAccount = Boolean(next.accountId) && next.accountId === record?.accountId;
      if ((record || store.exists()) && !isSameAccount) resetAiPermissions();
      credentials = { deviceId: next.deviceId, token };
      try {
        store.save(credentials);
        isUnsaved = false;
      } catch (err) {
        isUnsaved = true;
        log.error('kredensial perangkat gagal disimpan', { err });
        store.clear(); // or the next start would connect as the former device
      }
      saveRecord(next);
      log.info('perangkat dipasangkan', { deviceId: next.deviceId });
    },

    /** Assistants know the server by this address now. */
    noteAddress(knownAddress: string): void {
      if (record && record.knownAddress !== knownAddress) saveRecord({ ...record, knownAddress });
    },

    /** True when unsaved credentials have been saved now. */
    retrySave(): boolean {
      if (!isUnsaved || !credentials) return false;
      try {
        store.save(credentials);
      } catch {
        return false;
      }
      isUnsaved = false;
      log.info('kredensial perangkat akhirnya tersimpan');
      return true;
    },

    /** False when the credentials are still on the disk. Its work and its permissions are gone either way. */
    forget(): boolean {
      ending.emit();
      credentials = null;
      isUnsaved = false;
      const isDeleted = store.clear();
      if (isDeleted) {
        record = null;
        store.clearDevice();
      }
      resetAiPermissions();
      return isDeleted;
    },
  });
}
