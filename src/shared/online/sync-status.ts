// Whether this computer shares its settings with the user's other ones, and how that is going.
type HeldDeletion = { readonly kind: string; readonly count: number };

export type SyncStatus = {
  readonly state: 'off' | 'idle' | 'syncing' | 'error';
  readonly enabled: boolean;
  readonly groupFingerprint: string | null;
  readonly lastSyncedAt: string | null;
  readonly remoteVersion: number | null;
  readonly error: { readonly code: string; readonly message: string } | null;
  readonly hold?: HeldDeletion & { readonly items: readonly HeldDeletion[] };
  readonly warning?: 'rollback';
  readonly unapplied?: number;
  readonly sizeReport?: {
    readonly bytes: number;
    readonly limit: number;
    readonly top: readonly { readonly serviceId: string; readonly name: string; readonly bytes: number }[];
  };
  readonly recovering?: readonly string[];
};
