// Finds out under which name a backup is saved.
import { existsSync } from 'node:fs';
import { BACKUP_EXTENSION } from './file/backup-format';
import type { BackupFileDialogs } from './file-dialogs';

const hasExtension = (path: string) => /\.[^./\\]+$/.test(path);
const twoDigits = (value: number) => String(value).padStart(2, '0');

/** Null: the user cancelled. */
export async function chooseBackupPath(dialogs: BackupFileDialogs, today: Date): Promise<string | null> {
  const day = [today.getFullYear(), today.getMonth() + 1, today.getDate()].map(twoDigits).join('-');
  let path = `halvana-backup-${day}.${BACKUP_EXTENSION}`;
  do {
    const chosen = await dialogs.save(path);
    if (!chosen) return null;
    if (hasExtension(chosen)) return chosen;
    path = `${chosen}.${BACKUP_EXTENSION}`;
  } while (existsSync(path)); // the dialog has not asked about overwriting the file of this name
  return path;
}
