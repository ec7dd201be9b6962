// Seals texts with a key that the desktop's keyring keeps. Without a keyring nothing is sealed, and callers are told.
import { createCipheriv, createDecipheriv, createHash, randomBytes } from 'node:crypto';
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { KeyringFault, Secrets } from '../api';
import { attempt } from '../attempt';
import { tryWriteNote } from '../browser/own-files';
import { waitAtMost } from '../wait-at-most';
import type { Bus } from './bus';
import { fetchKey, hasKeyring, onKeyringStarted, wakeKeyring } from './keyring';

export type SecretsDeps = {
  bus: Bus;
  appName: string;
  userDataFolder: () => string;
  onError: (error: unknown) => void;
};

const KEY_BYTES = 32;
const NONCE_BYTES = 12;
const TAG_BYTES = 16;
const MARK = Buffer.from('hv1'); // tells our bytes, and the way they are sealed, from others
/** The user may be asked for the keyring's password. When nobody answers, the key is used as soon as it comes. */
const MAX_WAIT_MS = 120_000;
/** So the browser begins each that it has sealed with a keyring. */
const SEALED_COOKIE = 'v11';
const NO_KEYRING = 'basic';
const UNNAMED_KEYRING = 'gnome-libsecret';
const NOT = 'not ';
const ATTRIBUTES = { application: 'halvana', use: 'storage' };

export function createSecrets({ bus, appName, userDataFolder, onError }: SecretsDeps) {
  let key: Buffer | null = null;
  let isKeyNew = false;
  let isTestKey = false;
  let sealsCookies = false;
  let noteQuestion = () => {};

  let asking: Promise<void> | null = null;

  const requireKey = () => {
    if (!key) throw new Error('This desktop has no open keyring');
    return key;
  };

  async function loadKey(mayAsk: boolean) {
    const wish = { bus, appName, attributes: ATTRIBUTES, mayAsk, onQuestion: () => noteQuestion() };
    const made = randomBytes(KEY_BYTES);
    const kept = await fetchKey(wish, () => made);
    if (kept.length !== KEY_BYTES) throw new Error('The keyring holds another kind of key');
    if (isTestKey) return;
    key = kept;
    isKeyNew = kept.equals(made);
  }

  async function tryAgain({ mayAsk }: { mayAsk: boolean }) {
    if (key) return;
    if (mayAsk) await wakeKeyring(bus);
    if (!hasKeyring(bus)) return;
    if (!mayAsk) return asking ? undefined : loadKey(false).catch(() => {}); // still locked
    await waitAtMost(MAX_WAIT_MS, askOnce());
  }

  /** One question at a time. */
  function askOnce() {
    asking ??= loadKey(true)
      .catch(onError)
      .finally(() => {
        asking = null;
      });
    return asking;
  }

  const noteFile = () => join(userDataFolder(), 'browser', 'password-store');
  /**
   * What has sealed the browser's cookies: no keyring, a known one, or one that earlier versions did not name, though it
   * may be known which one it is not. The keyring itself cannot be asked: some tell nothing of what they hold while they
   * are locked, and some are not there until then.
   */
  function readSealer(): string {
    try {
      return readFileSync(noteFile(), 'utf8');
    } catch {
      return attempt(hasSealedCookies, () => false) ? UNNAMED_KEYRING : NO_KEYRING;
    }
  }
  function hasSealedCookies(): boolean {
    const folder = join(userDataFolder(), 'Partitions');
    const files = readdirSync(folder).map((name) => join(folder, name, 'Cookies'));
    return files.some((file) => existsSync(file) && readFileSync(file).includes(SEALED_COOKIE));
  }

  const secrets: Secrets = Object.freeze({
    isAvailable: () => key !== null,
    tryAgain,
    encrypt: (text: string) => seal(requireKey(), text),
    decrypt: (bytes: Uint8Array) => unseal(requireKey(), bytes),
    get backend() {
      return sealsCookies && !isTestKey ? 'gnome_libsecret' : 'basic_text';
    },
    useTestKey() {
      key = readOrMakeKeyFile(join(userDataFolder(), 'test-secret-key'));
      isTestKey = true;
    },
    touchId: null,
  });

  const browserPasswordStore = () => (secrets.backend === 'basic_text' ? 'basic' : 'gnome-libsecret');

  return Object.freeze({
    secrets,
    /**
     * Ends before the browser starts. That forgets all cookies that it cannot open, and shows nothing while it asks for
     * the keyring's password by itself. So it gets only a keyring that is open, and `onLost` hears when that leaves some.
     */
    async start(onLost: (fault: KeyringFault) => void) {
      await wakeKeyring(bus);
      let formerSealer = readSealer();
      const areSealed = formerSealer !== NO_KEYRING;
      if (!key && hasKeyring(bus)) {
        // Whoever has nothing to lose need not have a keyring, and sees the window at once.
        const isAsking = new Promise<void>((resolve) => {
          noteQuestion = resolve;
        });
        await (areSealed ? askOnce() : Promise.race([askOnce(), isAsking]));
      }
      const sealer = key && !isTestKey ? nameKeyring(key) : NO_KEYRING;
      // One that had no key of ours has sealed nothing. Whoever cancels finds the key there the next time.
      if (isKeyNew && formerSealer === UNNAMED_KEYRING) {
        formerSealer = NOT + sealer;
        tryWriteNote(noteFile(), formerSealer, onError);
      }
      const isUnnamed = formerSealer === UNNAMED_KEYRING || formerSealer.startsWith(NOT);
      const isOther = isUnnamed ? formerSealer === NOT + sealer : formerSealer !== sealer;
      if (areSealed && (!key || isOther)) onLost(key || !hasKeyring(bus) ? 'other' : 'locked');
      sealsCookies = key !== null;
      tryWriteNote(noteFile(), sealer, onError);
      onKeyringStarted(bus, () => void tryAgain({ mayAsk: false }));
    },
    /** The browser's start switch "password-store": its cookies are sealed in the way that `backend` names. */
    browserPasswordStore,
  });
}

/** GNOME's keyring and KDE's wallet each have a key of ours, and so has a keyring that was made anew. */
const nameKeyring = (key: Buffer) => createHash('sha256').update(key).digest('hex').slice(0, 16);

export function seal(key: Buffer, text: string): Uint8Array {
  const nonce = randomBytes(NONCE_BYTES);
  const cipher = createCipheriv('aes-256-gcm', key, nonce).setAAD(MARK);
  const sealed = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
  return new Uint8Array(Buffer.concat([MARK, nonce, cipher.getAuthTag(), sealed]));
}

/** Throws unless these very bytes were sealed with this key. */
export function unseal(key: Buffer, bytes: Uint8Array): string {
  const all = Buffer.from(bytes);
  const [nonceAt, tagAt] = [MARK.length, MARK.length + NONCE_BYTES];
  const textAt = tagAt + TAG_BYTES;
  if (all.length < textAt || !all.subarray(0, nonceAt).equals(MARK))
    throw new Error('These bytes were not sealed here');
  const decipher = createDecipheriv('aes-256-gcm', key, all.subarray(nonceAt, tagAt), { authTagLength: TAG_BYTES });
  decipher.setAAD(MARK).setAuthTag(all.subarray(tagAt, textAt));
  return Buffer.concat([decipher.update(all.subarray(textAt)), decipher.final()]).toString('utf8');
}

function readOrMakeKeyFile(path: string): Buffer {
  try {
    writeFileSync(path, randomBytes(KEY_BYTES), { mode: 0o600, flag: 'wx' });
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
  }
  const key = readFileSync(path);
  if (key.length !== KEY_BYTES) throw new Error('The test key is damaged');
  return key;
}
