// Puts each lasting partition's files into `Partitions/<name>` of the user-data folder. Chromium keeps them in a
// folder that it names itself, so a link stands there before the partition is first used.
import { createHash } from 'node:crypto';
import {
  lstatSync,
  mkdirSync,
  readdirSync,
  readlinkSync,
  renameSync,
  rmdirSync,
  rmSync,
  symlinkSync,
  unlinkSync,
} from 'node:fs';
import { dirname, join } from 'node:path';

export type ShellPlace = { origin: string; profileFolder: string };

const LASTING = 'persist:';
const OWN_PARTITION = 'persist:main'; // the application's own pages

export const elementPartition = (partition: string) => (partition === '' ? OWN_PARTITION : partition);
export const isLasting = (partition: string) => elementPartition(partition).startsWith(LASTING);

export type StorageFolders = ReturnType<typeof createStorageFolders>;

export function createStorageFolders({ userDataFolder }: { userDataFolder: string }) {
  let shell: ShellPlace | null = null;

  function pathOf(partition: string): string | null {
    if (!isLasting(partition)) return null;
    const name = elementPartition(partition).slice(LASTING.length);
    if (!/^[\w-][\w.-]*$/.test(name)) throw new Error('a partition name must be usable as a folder name');
    return join(userDataFolder, 'Partitions', name);
  }

  return Object.freeze({
    pathOf,
    /** Once the shell app is installed and before any view exists. */
    place(place: ShellPlace) {
      shell = place;
    },
    /**
     * Right before an embedding element is made, since the core may have deleted the folder meanwhile. Answers the
     * element's `partition` attribute.
     */
    open(partition: string): string {
      const attribute = elementPartition(partition);
      const path = pathOf(partition);
      if (path === null) return attribute;
      if (!shell) throw new Error('the shell app has no place yet');
      const link = join(shell.profileFolder, resolveBrowserFolder(shell.origin, attribute.slice(LASTING.length)));
      mkdirSync(dirname(link), { recursive: true });
      mkdirSync(path, { recursive: true });
      const found = lstatSync(link, { throwIfNoEntry: false });
      if (found?.isSymbolicLink()) {
        if (readlinkSync(link) === path) return attribute;
        unlinkSync(link); // the user-data folder has moved
      } else if (found) {
        // Somebody has copied the user-data folder, and the copy has followed the link, as with `zip` or over a network
        // drive: the same files lie here twice.
        if (readdirSync(path).length > 0) rmSync(link, { recursive: true });
        else {
          rmdirSync(path);
          renameSync(link, path);
        }
      }
      symlinkSync(path, link, 'junction');
      return attribute;
    },
  });
}

const hash = (data: string | Buffer) => createHash('sha256').update(data).digest();

/** Chromium's own name for an installed app, which also stands in the class of its window. */
export const resolveAppId = (shellOrigin: string) =>
  hash(hash(`${shellOrigin}/`))
    .toString('hex')
    .slice(0, 32)
    .replace(/./g, (digit) => String.fromCharCode(97 + Number.parseInt(digit, 16)));

/** Where Chromium keeps a partition of an installed app, seen from the profile folder. */
export function resolveBrowserFolder(shellOrigin: string, name: string): string {
  // The first name may hold a slash and is then two folders.
  return join(
    'Storage',
    'ext',
    `i${hash(resolveAppId(shellOrigin)).toString('base64')}`,
    hash(name).toString('hex').slice(0, 12).toUpperCase(),
  );
}
