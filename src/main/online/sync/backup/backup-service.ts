// The door to backup. What is behind it is loaded when it is first used.
import { loadOnce } from '../../../../shared/base/load-once';
import type { BackupDeps } from './backup-core';
import type { BackupService } from './contract';
import type { FileDialogsDeps } from './file-dialogs';

/**
 * Passes each call on to a core that is created on demand, together with its dialogs. The calls
 * must reach the same core, as the files behind the tokens are held inside it.
 */
export function createBackupService(deps: Omit<BackupDeps, 'dialogs'> & FileDialogsDeps): BackupService {
  const load = loadOnce(async () => {
    const [{ createBackupCore }, { createBackupFileDialogs }] = await Promise.all([
      import('./backup-core'),
      import('./file-dialogs'),
    ]);
    // Set after the spread, so the wrapped dialogs replace the host ones of the same name.
    return createBackupCore({ ...deps, dialogs: createBackupFileDialogs(deps) });
  });

  return Object.freeze<BackupService>({
    export: async (options) => (await load()).export(options),
    inspect: async (passphrase) => (await load()).inspect(passphrase),
    unlock: async (token, passphrase) => (await load()).unlock(token, passphrase),
    import: async (token, options) => (await load()).import(token, options),
  });
}
