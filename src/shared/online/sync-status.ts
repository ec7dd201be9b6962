// Whether this computer shares its settings with the user's other ones, and how that is going.
export type EntityKind = 'networkProfiles' | 'workspaces' | 'services';
export type HeldDeletion = { readonly kind: EntityKind; readonly count: number };
export type HoldChoice = 'restore' | 'delete';

export type SyncErrorCode =
  | 'network'
  | 'server'
  | 'rate_limited'
  | 'device_auth'
  | 'auth'
  | 'decrypt'
  | 'too_large'
  | 'held'
  | 'group_gone'
  | 'group_other_account'
  | 'account_inactive'
  | 'account_required'
  | 'unknown';

export type SizeReport = {
  /** Of the encrypted document that was refused. */
  readonly bytes: number;
  readonly limit: number;
  /** The five largest services. */
  readonly top: readonly { readonly serviceId: string; readonly name: string; readonly bytes: number }[];
};

/** The members at the end are only there while they hold. */
export type SyncStatus = {
  readonly state: 'off' | 'idle' | 'syncing' | 'error';
  /** Also while the group's key cannot be read. */
  readonly enabled: boolean;
  readonly groupFingerprint: string | null;
  readonly lastSyncedAt: string | null;
  readonly remoteVersion: number | null;
  /** In the user's language. It stays while the next round runs. */
  readonly error: { readonly code: SyncErrorCode; readonly message: string } | null;
  /** The error is about this computer's copy of the key, not about the group's data. */
  readonly keyUnreadable?: true;
  readonly hold?: HeldDeletion & { readonly items: readonly HeldDeletion[] };
  readonly warning?: 'rollback';
  readonly unapplied?: number;
  readonly sizeReport?: SizeReport;
  readonly recovering?: readonly EntityKind[];
};

export const SYNC_OFF: SyncStatus = Object.freeze({
  state: 'off',
  enabled: false,
  groupFingerprint: null,
  lastSyncedAt: null,
  remoteVersion: null,
  error: null,
});

export type SyncSetupFailure = {
  readonly ok: false;
  readonly error: { readonly code: SyncErrorCode | 'already_enabled' | 'invalid_code'; readonly message: string };
};
/** The only time that the code is told. */
export type SyncCreateResult = { readonly ok: true; readonly syncCode: string } | SyncSetupFailure;
export type SyncJoinResult =
  { readonly ok: true; readonly syncCode: null; readonly routingKept?: number } | SyncSetupFailure;
