// The random key that hides the messages in the sent-by journal. It lies on the disk sealed by the system's keyring, or
// not at all.
import { randomBytes } from 'node:crypto';
import { existsSync, readFileSync, renameSync, rmSync } from 'node:fs';
import * as v from 'valibot';
import type { Secrets } from '../../../../host/api';
import { attempt } from '../../../../shared/base/attempt';
import { errName } from '../../../../shared/base/error-name';
import { matching } from '../../../../shared/base/schema-rules';
import type { Logger } from '../../../base/logging/log';
import { writeAtomic } from '../../../base/storage/atomic-write';

export type SentKeyDeps = {
  path: string;
  secrets: Pick<Secrets, 'isAvailable' | 'encrypt' | 'decrypt'>;
  /** The key cannot be read any more, and what it hid is lost. */
  onLost: () => void;
  now: () => number;
  log: Logger;
};

/**
 * 32 bytes are 256 bits, which take 43 characters of base64url without padding; the schema below
 * relies on that length.
 */
const KEY_BYTES = 32;
const KeySchema = v.pipe(v.string(), v.parseJson(), v.object({ v: v.literal(1), key: matching(/^[\w-]{43}$/) }));

export function createSentKey({ path, secrets, onLost, now, log }: SentKeyDeps) {
  let key: Buffer | null = null;
  // Set once reading or creating fails, so that later calls neither try nor log again. Only
  // `remove` lifts it.
  let hasFailed = false;

  const isAvailable = () =>
    attempt(
      () => secrets.isAvailable(),
      () => false,
    );

  function fail(message: string, error: unknown) {
    hasFailed = true;
    log.warn(message, { errName: errName(error) });
    return null;
  }

  // Moves the damaged file out of the way, or deletes it if it cannot be renamed, so that a new
  // key can take its place. The entries made with the old key can no longer be matched, hence
  // `onLost`.
  function setAside() {
    log.warn('kunci jurnal "dikirim oleh" rusak; jurnal dimulai ulang');
    attempt(
      () => renameSync(path, `${path}.corrupt-${now()}`),
      () => rmSync(path, { force: true }),
    );
    onLost();
  }

  // Two failures end differently. If the file cannot be read or decrypted, it stays where it is
  // and the key is off until `remove`. If it decrypts to something that is no key, it is set aside
  // and `get` may create another at once.
  function read(): Buffer | null {
    let text: string;
    try {
      text = secrets.decrypt(readFileSync(path));
    } catch (error) {
      return fail('kunci jurnal "dikirim oleh" tidak terbaca; label pengirim dimatikan', error);
    }
    const checked = v.safeParse(KeySchema, text);
    if (checked.success) return Buffer.from(checked.output.key, 'base64url');
    setAside();
    return null;
  }

  function create(): Buffer | null {
    const made = randomBytes(KEY_BYTES);
    try {
      // The key is handed out only after it was written; otherwise entries would be tagged with a
      // key that is gone after a restart.
      writeAtomic(path, secrets.encrypt(JSON.stringify({ v: 1, key: made.toString('base64url') })));
      return made;
    } catch (error) {
      return fail('kunci jurnal "dikirim oleh" tidak bisa dibuat; label pengirim dimatikan', error);
    }
  }

  return Object.freeze({
    get({ mayCreate }: { mayCreate: boolean }): Buffer | null {
      // An unavailable keyring is not remembered as a failure, so a later call asks again.
      if (key || hasFailed || !isAvailable()) return key;
      if (existsSync(path)) key = read();
      // Without the check of `hasFailed`, a key file that merely could not be read now would be
      // overwritten.
      if (!key && !hasFailed && mayCreate) key = create();
      return key;
    },
    /** Throws when the file is still there. */
    remove() {
      key = null;
      hasFailed = false;
      rmSync(path, { force: true });
    },
  });
}
