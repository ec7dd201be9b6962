// Deletes a state file for good, before somebody else uses this computer.
import { basename, dirname, join } from 'node:path';
import { attempt } from '../../../shared/base/attempt';
import { type StoreFiles, storeFiles } from './store-files';

type Files = Pick<StoreFiles, 'list' | 'remove'>;

/** Tries them all, then throws the first failure. `ending`: what a name has beyond that of the state file. */
function eraseWhere(path: string, isMeant: (ending: string) => boolean, files: Files): void {
  const [folder, name] = [dirname(path), basename(path)];
  const failures: unknown[] = [];
  const found = attempt(
    () => files.list(folder),
    (error) => {
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
      return [];
    },
  );
  for (const one of found.filter((other) => other.startsWith(name) && isMeant(other.slice(name.length)))) {
    attempt(
      () => files.remove(join(folder, one)),
      (error) => failures.push(error),
    );
  }
  if (failures.length > 0) throw failures[0];
}

/** With the copies that were set aside because they were damaged. */
export const eraseStateFile = (path: string, files: Files = storeFiles): void =>
  eraseWhere(path, (ending) => ending === '' || ending.startsWith('.'), files);

/** Only those copies, and the note of a lost file: the file itself is still needed. */
export const eraseTracesOfDamage = (path: string, files: Files = storeFiles): void =>
  eraseWhere(path, (ending) => /^\.(?:corrupt|unreadable|missing)-/.test(ending), files);
