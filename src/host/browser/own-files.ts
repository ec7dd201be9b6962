// How the host keeps its own notes in the user-data folder.
import { chmodSync, lstatSync, mkdirSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';

const OWNER_ONLY = 0o700;

/** Also closes a folder that was open before: sign-ins and running downloads lie in it. */
export function makePrivateFolder(folder: string) {
  mkdirSync(folder, { recursive: true, mode: OWNER_ONLY });
  const { uid, mode } = statSync(folder);
  if (uid === process.getuid?.() && (mode & 0o777) !== OWNER_ONLY) chmodSync(folder, OWNER_ONLY);
}

/** A reader finds the old note or the new one, never a part. Whatever stands in its place gives way. */
export function writeNote(file: string, text: string) {
  const unfinished = `${file}.new`;
  mkdirSync(dirname(file), { recursive: true, mode: OWNER_ONLY });
  writeFileSync(unfinished, text, { flush: true });
  if (lstatSync(file, { throwIfNoEntry: false })?.isDirectory()) rmSync(file, { recursive: true });
  renameSync(unfinished, file);
}

/** For a note that this run can do without: a full disk must stop nothing else. */
export function tryWriteNote(file: string, text: string, report: (error: unknown) => void) {
  try {
    writeNote(file, text);
  } catch (error) {
    report(error);
  }
}
