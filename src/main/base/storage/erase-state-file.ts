// Deletes a state file for good, before somebody else uses this computer.
import { basename, dirname, join } from 'node:path';
import { attempt } from '../../../shared/base/attempt';
import { type StoreFiles, storeFiles } from './store-files';

/** Also the copies that were set aside because they were damaged. Tries them all, then throws the first failure. */
export function eraseStateFile(path: string, files: Pick<StoreFiles, 'list' | 'remove'> = storeFiles): void {
  const failures: unknown[] = [];
  const isOurs = (name: string) => name === basename(path) || name.startsWith(`${basename(path)}.`);
  const names = attempt(
    () => files.list(dirname(path)),
    (error) => {
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
      return [];
    },
  );
  for (const name of names.filter(isOurs)) {
    attempt(
      () => files.remove(join(dirname(path), name)),
      (error) => failures.push(error),
    );
  }
  if (failures.length > 0) throw failures[0];
}
