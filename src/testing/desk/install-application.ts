// Puts a built application into a folder of its own.
import { cpSync } from 'node:fs';
import { join } from 'node:path';

/**
 * All of it is a copy, so that another build does not pull anything away from under the running application. The core
 * starts only the chat engine that was built with it. Dictionaries are large: a test that wants some brings them.
 */
export function installApplication(builtFolder: string, appFolder: string) {
  const filter = (path: string) => path !== join(builtFolder, 'resources/dictionaries');
  for (const part of ['package.json', 'dist', 'resources'])
    cpSync(join(builtFolder, part), join(appFolder, part), { recursive: true, filter });
}
