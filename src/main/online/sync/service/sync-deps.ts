// What sync stands on.
import { join } from 'node:path';
import type { Secrets, Session } from '../../../../host/api';
import type { Unsubscribe } from '../../../../shared/base/event';
import type { Lang } from '../../../../shared/base/language';
import type { Logger } from '../../../base/logging/log';
import type { Timers } from '../../../base/timing/timers';
import type { HubClient } from '../../hub/contract';
import type { LocalOwners } from '../local/local-adapter';

export type SyncDeps = LocalOwners & {
  userData: string;
  /** Brings settings, services and workspaces to the disk. False when that failed. */
  saveStores: () => boolean;
  secrets: Pick<Secrets, 'isAvailable' | 'encrypt' | 'decrypt'>;
  /** Of the application's own session, never a service's. */
  fetch: Session['fetch'];
  hubUrl: string;
  isInCall: (serviceId: string) => boolean;
  hub: Pick<HubClient, 'status' | 'onStatus' | 'onAccountChanged' | 'onSyncChanged' | 'syncCredential' | 'reconnect'>;
  onNetworkOnline: (listener: () => void) => Unsubscribe;
  onSystemResume: (listener: () => void) => Unsubscribe;
  lang: () => Lang;
  now: () => number;
  random: () => number;
  timers: Timers;
  log: Logger;
};

/** None of them may ever reach a log or a problem report. */
export const syncFiles = (userData: string) => ({
  key: join(userData, 'sync', 'key.bin'),
  state: join(userData, 'sync', 'state.json'),
  shadow: join(userData, 'sync', 'shadow.json'),
});
