// Puts a new image in the place of the running one. Whatever ends this half-way leaves an image that starts.
import { createHash } from 'node:crypto';
import {
  closeSync,
  fchmodSync,
  fsyncSync,
  lstatSync,
  openSync,
  readdirSync,
  readlinkSync,
  readSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { attempt } from '../../../../shared/base/attempt';
import { requireSpace } from '../../../base/storage/free-space';
import type { ReleaseFile } from '../release/downloaded-file';

const PART_BYTES = 1_048_576;
const LONGEST_INSTALL_MS = 10 * 60_000;

/** An image whose name holds its version takes the new one. */
export const nextImagePath = (image: string, currentVersion: string, version: string) =>
  join(dirname(image), basename(image).replace(currentVersion, version));

/** Takes the target's place once it is whole. */
const copyBeside = (target: string) => join(dirname(target), `.${basename(target)}.new`);

/** Removes what an installation that was killed has left, for whichever version it was. */
export function removeHalfInstalled(image: string, currentVersion: string) {
  const [start = '', end = ''] = basename(copyBeside(image)).split(currentVersion);
  const isCopy = (name: string) =>
    name.length >= start.length + end.length && name.startsWith(start) && name.endsWith(end);
  const folder = dirname(image);
  for (const name of readdirSync(folder).filter(isCopy)) {
    const file = join(folder, name);
    // Somebody else on this computer may be installing right now.
    if (Date.now() - lstatSync(file).mtimeMs > LONGEST_INSTALL_MS) removeIfPossible(file);
  }
}

/** Answers whether all that was copied is the release. `copyFileSync` fails on Windows drives: they keep no modes. */
function copyRelease(from: number, to: number, { sha512, size }: ReleaseFile): boolean {
  const hash = createHash('sha512');
  const buffer = Buffer.alloc(PART_BYTES);
  let length = 0;
  for (let count = readSync(from, buffer); count > 0; count = readSync(from, buffer)) {
    const part = buffer.subarray(0, count);
    writeFileSync(to, part);
    hash.update(part);
    length += count;
  }
  return length === size && hash.digest('base64') === sha512;
}

export type ImageInstall = {
  /** The running image. */
  image: string;
  currentVersion: string;
  /** The verified download: it may have changed since, so it is checked again on its way. */
  download: string;
  entry: ReleaseFile;
  version: string;
};

/** In one go, since it also runs in the last moment of the process. Answers where the new image is. */
export function installImage({ image, currentVersion, download, entry, version }: ImageInstall): string {
  const target = nextImagePath(image, currentVersion, version);
  const copy = copyBeside(target);
  try {
    // Never into a file that is there: whoever made it could still write to it after the check.
    rmSync(copy, { force: true });
    requireSpace(dirname(image), entry.size);
    const source = openSync(download, 'r');
    try {
      const file = openSync(copy, 'wx');
      try {
        if (!copyRelease(source, file, entry))
          throw Object.assign(new Error('checksum mismatch'), { code: 'ERR_CHECKSUM_MISMATCH' });
        attempt(
          () => fchmodSync(file, 0o755),
          () => {}, // a Windows drive gives all files one mode, and the old image ran there
        );
        fsyncSync(file);
      } finally {
        closeSync(file);
      }
    } finally {
      closeSync(source);
    }
    renameSync(copy, target);
  } catch (error) {
    rmSync(copy, { force: true });
    throw error;
  }
  removeIfPossible(download);
  if (target === image) return target;
  // The person's launchers know an old name, so each goes on as a link. None leads over another: systems follow few.
  for (const name of [...linksTo(image), image]) {
    attempt(
      () => {
        symlinkSync(basename(target), copy);
        renameSync(copy, name);
      },
      () => removeIfPossible(name), // some disks have no links
    );
  }
  return target;
}

const linksTo = (image: string) =>
  attempt(
    () =>
      readdirSync(dirname(image), { withFileTypes: true })
        .filter((entry) => entry.isSymbolicLink())
        .map(({ name }) => join(dirname(image), name))
        .filter((link) => readlinkSync(link) === basename(image)),
    () => [],
  );

const removeIfPossible = (file: string) =>
  attempt(
    () => rmSync(file, { force: true }),
    () => {}, // it only takes room
  );
