// What the page and the core tell each other about backup files.
export const BACKUP_PASSWORD_MIN = 8;
export const BACKUP_PASSWORD_MAX = 256;

export type BackupCounts = {
  readonly services: number;
  readonly workspaces: number;
  readonly networkProfiles: number;
  readonly includesNetworkSecrets: boolean;
};

/** What a replacing restore would take away. */
export type ReplacePreview = {
  readonly removeServices: readonly { readonly id: string; readonly name: string }[];
  readonly removeWorkspaces: number;
  readonly removeProfiles: number;
  readonly syncActive: boolean;
};

/** The last three members are only there once the file's content can be read. */
export type BackupSummary = BackupCounts & {
  readonly createdAt: string;
  readonly appVersion: string;
  readonly encrypted: boolean;
  readonly replacePreview?: ReplacePreview;
  readonly customJsServices?: readonly string[];
  /** The name of the profile through which a merge would send services of this computer that go another way now. */
  readonly newDefaultProfile?: string;
};

export type BackupOpenResult = {
  /** Stands for the file in later requests; empty when the file was refused. */
  readonly token: string;
  readonly summary: BackupSummary | null;
  readonly needsPassphrase: boolean;
  readonly error: string | null;
};

export type BackupExportOptions = { readonly passphrase: string | null; readonly includeNetworkSecrets: boolean };
export type BackupExportResult = { readonly saved: boolean; readonly path: string | null };

export type RestoreMode = 'merge' | 'replace';
export type BackupImportOptions = {
  readonly passphrase: string | null;
  readonly mode: RestoreMode;
  readonly confirmReplace?: boolean;
  readonly includeCustomJs?: boolean;
  /** For a merge: only the services that it adds go through the backup's default profile. */
  readonly keepDefaultProfile?: boolean;
};
/** With `ok`, an error warns that some items were left out. */
export type BackupImportResult = { readonly ok: boolean; readonly error: string | null };
