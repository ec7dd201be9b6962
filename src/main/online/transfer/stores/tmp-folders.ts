// The folders in which sealed chunks wait: before their upload, and between their download and the import.
import { readdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { LOWER_UUID_PATTERN } from '../../../../shared/base/identifiers';
import type { Logger } from '../../../base/logging/log';
import { writeAtomicAsync } from '../../../base/storage/atomic-write';
import { LOCAL_ID_PATTERN } from '../value-rules';

export type TmpFolders = ReturnType<typeof createTmpFolders>;

const TMP_DIR = 'tmp';
const TMP_MAX_AGE_MS = 48 * 60 * 60_000;

/**
 * Two kinds of name are known: local ids for outgoing packages, and lower-case UUIDs. A key of
 * neither kind never becomes a path.
 */
const isTmpKey = (name: string) => LOCAL_ID_PATTERN.test(name) || LOWER_UUID_PATTERN.test(name);

export function createTmpFolders({ folder, log, now }: { folder: string; log: Logger; now: () => number }) {
  const root = join(folder, TMP_DIR);
  // A folder that does not exist yet reads as empty.
  const entries = () => readdir(root).catch((): string[] => []);
  // A failure is logged and not thrown, so one stubborn entry does not stop the clearing of the
  // rest.
  const removeEntry = (name: string) =>
    rm(join(root, name), { recursive: true, force: true }).catch((err) =>
      log.warn('tmp transfer gagal dihapus', { err }),
    );

  function tmpDirFor(key: string) {
    if (!isTmpKey(key)) throw new Error('kunci tmp tidak sah');
    return join(root, key);
  }
  const chunkFile = (key: string, index: number) => join(tmpDirFor(key), `${index}.bin`);

  return Object.freeze({
    tmpDirFor,
    chunkFile,
    // Being async, it turns the throw for a bad key into a rejected promise.
    writeChunk: async (key: string, index: number, bytes: Buffer) => writeAtomicAsync(chunkFile(key, index), bytes),
    // A bad key is passed over here, where `tmpDirFor` would throw.
    remove: (key: string) => (isTmpKey(key) ? removeEntry(key) : Promise.resolve()),
    async removeAllBut(keys: readonly string[]) {
      for (const name of await entries()) if (!keys.includes(name)) await removeEntry(name);
    },
    /** A download that is not old stays: it goes on at the next accept. */
    async sweep(isOpenOutgoing: (localId: string) => boolean) {
      for (const name of await entries()) {
        // An entry that cannot be examined gets the time 0, which counts as too old, so it is
        // removed.
        const { mtimeMs } = await stat(join(root, name)).catch(() => ({ mtimeMs: 0 }));
        const isWanted = LOCAL_ID_PATTERN.test(name) ? isOpenOutgoing(name) : isTmpKey(name);
        // Age wins over need: even an open outgoing package goes after more than 48 hours.
        if (!isWanted || now() - mtimeMs > TMP_MAX_AGE_MS) await removeEntry(name);
      }
    },
  });
}
