// What the rest of the application may ask of backup.
import type {
  BackupExportOptions,
  BackupExportResult,
  BackupImportOptions,
  BackupImportResult,
  BackupOpenResult,
} from '../../../../shared/online/backup';

export type BackupService = {
  export(options: BackupExportOptions): Promise<BackupExportResult>;
  /** Asks for a file and holds it under a token. Null: the user cancelled. */
  inspect(passphrase: string | null): Promise<BackupOpenResult | null>;
  unlock(token: string, passphrase: string): Promise<BackupOpenResult>;
  import(token: string, options: BackupImportOptions): Promise<BackupImportResult>;
};
