// What the rest of the application may ask of sync.
import type {
  EntityKind,
  HoldChoice,
  SyncCreateResult,
  SyncJoinResult,
  SyncStatus,
} from '../../../shared/online/sync-status';
import type { EventSource } from '../../base/ui-parts/event-sources';

export type SyncService = {
  status(): SyncStatus;
  readonly onStatus: EventSource<'sync:statusChanged'>;

  create(): Promise<SyncCreateResult>;
  join(code: string): Promise<SyncJoinResult>;
  /** Fails with a `SyncError`, and changes nothing, when the hub's document was to be deleted and could not be. */
  leave(options: { deleteRemote: boolean }): Promise<void>;
  // These three answer the status after their round.
  syncNow(): Promise<SyncStatus>;
  resolveHold(choice: HoldChoice): Promise<SyncStatus>;
  recreate(): Promise<SyncStatus>;

  /** Runs work on the local data while sync neither looks at it nor writes to it. */
  exclusiveLocal<Result>(work: () => Promise<Result>): Promise<Result>;
  /** From inside `exclusiveLocal`, before anything is written: what a backup brings back, and what it takes away. */
  noteLocalRestore(kind: EntityKind, restoredIds: readonly string[], removedIds?: readonly string[]): void;
};
