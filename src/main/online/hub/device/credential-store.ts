// The two files of a paired device: its credentials, sealed by the system's keyring, and the record that people see.
import { existsSync, readFileSync, renameSync, rmSync, statSync } from 'node:fs';
import { join } from 'node:path';
import * as v from 'valibot';
import type { Secrets } from '../../../../host/api';
import { attempt } from '../../../../shared/base/attempt';
import { errName } from '../../../../shared/base/error-name';
import { LOWER_UUID_PATTERN } from '../../../../shared/base/identifiers';
import { matching } from '../../../../shared/base/schema-rules';
import type { HubDevice } from '../../../../shared/online/hub-status';
import type { Logger } from '../../../base/logging/log';
import { writeAtomic } from '../../../base/storage/atomic-write';
import { JsonStore } from '../../../base/storage/json-store';

export type SecretStore = Pick<Secrets, 'isAvailable' | 'encrypt' | 'decrypt'>;
export type Credentials = { readonly deviceId: string; readonly token: string };
export type CredentialLoadResult =
  | { readonly status: 'ok'; readonly credentials: Credentials }
  /** "unavailable": the keyring is not there now. "unreadable": the file has been set aside. */
  | { readonly status: 'missing' | 'unavailable' | 'unreadable' };
export type CredentialStore = ReturnType<typeof createCredentialStore>;

const text = (min: number, max: number) => v.pipe(v.string(), v.minLength(min), v.maxLength(max));
export const UuidOrNullSchema = v.fallback(v.nullable(matching(LOWER_UUID_PATTERN)), null);

const CredentialsSchema = v.pipe(
  v.string(),
  v.parseJson(),
  v.object({ v: v.literal(1), deviceId: text(1, 128), token: text(1, 4_096) }),
);
/** Of the local server, when nobody wrote down yet which address the assistants know. */
const FORMER_ADDRESS = 'http://127.0.0.1:48620';
const DeviceFileSchema = v.nullable(
  v.object({
    deviceId: text(1, 128),
    // Their limits count characters, of which one may take two units.
    name: text(0, 2 * 256),
    userRef: text(0, 2 * 512),
    pairedAt: text(0, 64),
    accountId: v.exactOptional(UuidOrNullSchema),
    desktopClientId: v.exactOptional(UuidOrNullSchema),
    knownAddress: v.exactOptional(text(1, 256), FORMER_ADDRESS),
  }),
);

export function createCredentialStore({
  folder,
  secrets,
  now,
  log,
}: {
  folder: string;
  secrets: SecretStore;
  now: () => number;
  log: Logger;
}) {
  const path = join(folder, 'credentials.bin');
  const devicePath = join(folder, 'device.json');
  const openDeviceFile = () =>
    new JsonStore<HubDevice | null>({
      path: devicePath,
      schema: DeviceFileSchema,
      defaults: () => null,
      debounceMs: 0,
      onError: (err, context) => log.warn('info perangkat: operasi berkas gagal', { context, err }),
    });
  let deviceFile: JsonStore<HubDevice | null> | null = null;

  const exists = () => existsSync(path);
  const isAvailable = () =>
    attempt(
      () => secrets.isAvailable(),
      () => false,
    );

  /** False when the file is still there. */
  function clear(): boolean {
    attempt(
      () => rmSync(path, { force: true }),
      (err) => log.error('gagal menghapus kredensial perangkat', { err }),
    );
    return !exists();
  }

  /** Set aside and not deleted: the cause may pass, and it can then be put back by hand. */
  function quarantine(): CredentialLoadResult {
    attempt(() => renameSync(path, `${path}.unreadable-${now()}`), clear);
    return { status: 'unreadable' };
  }

  return Object.freeze({
    exists,
    isAvailable,
    clear,

    load(): CredentialLoadResult {
      if (!exists()) return { status: 'missing' };
      if (!isAvailable()) return { status: 'unavailable' };
      let content: string;
      try {
        content = secrets.decrypt(readFileSync(path));
      } catch (error) {
        log.error('kredensial perangkat tidak bisa didekripsi', { err: errName(error) });
        return quarantine();
      }
      const read = v.safeParse(CredentialsSchema, content);
      if (read.success)
        return { status: 'ok', credentials: { deviceId: read.output.deviceId, token: read.output.token } };
      log.error('isi kredensial perangkat tidak valid');
      return quarantine();
    },

    save({ deviceId, token }: Credentials): void {
      if (!isAvailable()) throw new Error('penyimpanan aman tidak tersedia');
      writeAtomic(path, secrets.encrypt(JSON.stringify({ v: 1, deviceId, token })));
    },

    credentialsTime: () =>
      attempt(
        () => statSync(path).mtime,
        () => new Date(now()),
      ).toISOString(),

    loadDevice: () => (deviceFile ??= openDeviceFile()).get(),
    saveDevice: (device: HubDevice) => (deviceFile ??= openDeviceFile()).set(device),
    clearDevice() {
      attempt(
        () => rmSync(devicePath, { force: true }),
        (err) => log.warn('gagal menghapus info perangkat', { err }),
      );
      deviceFile = null;
    },
  });
}
