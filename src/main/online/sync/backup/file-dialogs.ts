// Asks the user where a backup goes, or which one to open.
import { resolve } from 'node:path';
import type { Dialogs, Window } from '../../../../host/api';
import { attempt } from '../../../../shared/base/attempt';
import type { Lang } from '../../../../shared/base/language';
import type { Logger } from '../../../base/logging/log';
import { SyncError } from '../sync-error';
import { st } from '../sync-texts';
import { BACKUP_EXTENSION } from './file/backup-format';

/** Null: the user cancelled. */
export type BackupFileDialogs = {
  /** A bare name is offered in the Documents folder. */
  save(suggestion: string): Promise<string | null>;
  open(): Promise<string | null>;
};

export type FileDialogsDeps = {
  dialogs: Pick<Dialogs, 'openFile' | 'saveFile'>;
  documentsFolder: () => string;
  parentWindow: () => Window | undefined;
  lang: () => Lang;
  log: Logger;
};

export function createBackupFileDialogs(deps: FileDialogsDeps): BackupFileDialogs {
  const { dialogs, documentsFolder, parentWindow, lang, log } = deps;

  // Built for each dialog, so a new language or parent window counts from the next one on.
  const describe = (title: 'saveTitle' | 'openTitle') => ({
    title: st(lang(), `backup.dialog.${title}`),
    parent: parentWindow(),
    filters: [
      { name: st(lang(), 'backup.dialog.filter'), extensions: [BACKUP_EXTENSION] },
      { name: '*', extensions: ['*'] },
    ],
  });

  // Throws a SyncError instead of answering null, which callers would take for a cancelled dialog.
  function explain(err: unknown): never {
    log.warn('dialog berkas gagal dibuka', { err });
    throw new SyncError('no_file_dialog', st(lang(), 'backup.err.noDialog'));
  }

  return Object.freeze<BackupFileDialogs>({
    save(suggestion) {
      // A bare name lands in the documents folder, while an absolute path stays as it is, because
      // resolve drops what precedes it. chooseBackupPath relies on that when it offers a chosen
      // path again with the extension added. If the folder cannot be resolved, the suggestion
      // alone is used.
      const defaultPath = attempt(
        () => resolve(documentsFolder(), suggestion),
        () => suggestion,
      );
      return dialogs.saveFile({ ...describe('saveTitle'), defaultPath }).catch(explain);
    },
    open: () => dialogs.openFile(describe('openTitle')).catch(explain),
  });
}
