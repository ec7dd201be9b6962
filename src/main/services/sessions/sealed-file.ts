// A file that only this user's account can read: its text is sealed by the system before it reaches the disk.
//
// Every write has a number, and one that runs in the background gives up when a later one has begun.
import { lstatSync, readdirSync, readFileSync, renameSync, rmSync, statSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import type { Secrets } from '../../../host/api';
import { syncDirAsync, temporaryPath, writeAtomic, writeTempFileAsync } from '../../base/storage/atomic-write';

const MAX_FILE_BYTES = 128 * 1_024 * 1_024;
const OPENING_BRACE = 0x7b;

export type SealedFileDeps = { path: string; secrets: Pick<Secrets, 'encrypt' | 'decrypt'> };
export type ReadResult = { text: string } | { problem: 'corrupt' | 'decrypt_failed' };

export function createSealedFile({ path, secrets }: SealedFileDeps) {
  const backgroundPath = `${temporaryPath(path)}-a`;
  let newestWrite = 0;
  let isWriting = false;

  return Object.freeze({
    exists(): boolean {
      try {
        return lstatSync(path, { throwIfNoEntry: false }) !== undefined;
      } catch {
        return false;
      }
    },

    read(): ReadResult {
      let bytes: Uint8Array;
      try {
        if (statSync(path).size > MAX_FILE_BYTES) return { problem: 'corrupt' };
        bytes = readFileSync(path);
      } catch {
        return { problem: 'corrupt' };
      }
      try {
        return { text: secrets.decrypt(bytes) };
      } catch {
        return { problem: 'decrypt_failed' };
      }
    },

    seal(text: string): Uint8Array {
      const bytes = secrets.encrypt(text);
      // Better no file than one with the plain text.
      if (bytes.length === 0 || bytes[0] === OPENING_BRACE) throw new Error('hasil enkripsi tidak valid');
      return bytes;
    },

    /** From now on no earlier write reaches the file. */
    supersede(): void {
      newestWrite++;
    },

    write(sealed: Uint8Array): void {
      newestWrite++;
      writeAtomic(path, sealed);
    },

    isWriting: () => isWriting,

    /** Answers false when a later write made this one superfluous. */
    async writeInBackground(sealed: Uint8Array): Promise<boolean> {
      const write = ++newestWrite;
      isWriting = true;
      try {
        await writeTempFileAsync(backgroundPath, sealed);
        if (write !== newestWrite) return false;
        renameSync(backgroundPath, path); // nothing may come between the question and the move
        void syncDirAsync(dirname(path)).catch(() => {});
        return true;
      } catch (error) {
        if (write !== newestWrite) return false;
        throw error;
      } finally {
        await rm(backgroundPath, { force: true }).catch(() => {});
        isWriting = false;
      }
    },

    /** Throws when the file is still there. */
    remove(): void {
      newestWrite++;
      rmSync(path, { force: true });
    },

    /** What writes of earlier runs left unfinished. */
    removeLeftovers(): void {
      const prefix = `${basename(path)}.tmp-`;
      try {
        for (const name of readdirSync(dirname(path))) {
          if (name.startsWith(prefix)) rmSync(join(dirname(path), name), { force: true });
        }
      } catch {
        // They are sealed too; the next start tries again.
      }
    },
  });
}
