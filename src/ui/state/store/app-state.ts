// What the main store holds: the page's copy of the core's state, slice by slice, with the values it starts from.
// Only what the shell itself always needs is here. A feature keeps its own state in a live resource or a store beside
// its screens.

import type { AppInfo, Platform } from '../../../shared/app/app-info';
import { DEFAULT_SETTINGS } from '../../../shared/app/default-settings';
import type { Settings, SettingsPatch } from '../../../shared/app/settings';
import type { ActivityEntry } from '../../../shared/assistant/activity-entry';
import { APP_NAME } from '../../../shared/base/identifiers';
import type { HubStatus } from '../../../shared/online/hub-status';
import type { SyncStatus } from '../../../shared/online/sync-status';
import type { UpdateStatus } from '../../../shared/online/update-status';
import type { LockStatus } from '../../../shared/privacy/lock-status';
import type { NetworkProfile, NetworkProfileStatuses } from '../../../shared/privacy/network-profile';
import type { PrivacyStats } from '../../../shared/privacy/privacy-stats';
import type { PublicCatalogEntry } from '../../../shared/services/catalog';
import type { DownloadItem } from '../../../shared/services/download-item';
import type { ServiceRuntimeStates } from '../../../shared/services/runtime-state';
import type { ServiceInstance, ServicePatch } from '../../../shared/services/service';
import type { Workspace } from '../../../shared/services/workspace';
import type { ListChange } from './list-changes';
import type { Pending } from './pending';

/** A change that the core has not answered yet lies over the confirmed value (`…Base`); the sum is what is shown. */
type SettingsSlice = {
  settings: Settings;
  settingsBase: Settings;
  settingsPending: readonly Pending<SettingsPatch>[];
  /** As first confirmed in this page's life: the running application still uses that value. */
  hwAccelAtBoot: boolean | null;
};

export type ServiceChange = ListChange<ServiceInstance, ServicePatch>;
type ServicesSlice = {
  catalog: readonly PublicCatalogEntry[];
  services: readonly ServiceInstance[];
  servicesBase: readonly ServiceInstance[];
  servicesPending: readonly Pending<ServiceChange>[];
  states: ServiceRuntimeStates;
  /** Null shows the home screen. */
  activeId: string | null;
  activeBase: string | null;
};

export type WorkspaceChange = ListChange<Workspace, Partial<Workspace>>;
type WorkspacesSlice = {
  workspaces: readonly Workspace[];
  workspacesBase: readonly Workspace[];
  workspacesPending: readonly Pending<WorkspaceChange>[];
  /** Null shows the services of all workspaces. */
  activeWorkspaceId: string | null;
  activeWorkspaceBase: string | null;
};

type WindowSlice = {
  phase: 'booting' | 'ready';
  /** Some of the core's state could not be read at the start. */
  partialFailure: boolean;
  appInfo: AppInfo;
  maximized: boolean;
};

type RecordsSlice = {
  hub: HubStatus;
  /** Newest first. */
  activity: readonly ActivityEntry[];
  update: UpdateStatus;
  lock: LockStatus;
  downloads: readonly DownloadItem[];
  downloadsSeenAt: number;
  networkProfiles: readonly NetworkProfile[];
  networkStatuses: NetworkProfileStatuses;
  privacyStats: PrivacyStats | null;
  sync: SyncStatus | null;
};

export type AppState = WindowSlice & SettingsSlice & ServicesSlice & WorkspacesSlice & RecordsSlice;

const INITIAL_LOCK_STATUS: LockStatus = {
  configured: false,
  locked: false,
  method: null,
  failedAttempts: 0,
  retryAt: null,
};

/** Holds while the real status cannot be read: an unreadable lock must never leave the application open. */
export const ASSUMED_LOCKED_STATUS: LockStatus = { ...INITIAL_LOCK_STATUS, configured: true, locked: true };

export function platformOf(userAgent: string): Platform {
  if (/windows/i.test(userAgent)) return 'win32';
  return /Mac OS X|Macintosh/.test(userAgent) ? 'darwin' : 'linux';
}

export const initialAppState = (browser: { userAgent: string; language: string }, now: number): AppState => ({
  phase: 'booting',
  partialFailure: false,
  appInfo: {
    name: APP_NAME,
    version: '',
    platform: platformOf(browser.userAgent),
    arch: '',
    hostVersion: '',
    chrome: '',
    isPackaged: true,
    locale: browser.language || 'en-US',
    site: '',
  },
  maximized: false,
  settings: DEFAULT_SETTINGS,
  settingsBase: DEFAULT_SETTINGS,
  settingsPending: [],
  hwAccelAtBoot: null,
  catalog: [],
  services: [],
  servicesBase: [],
  servicesPending: [],
  states: {},
  activeId: null,
  activeBase: null,
  workspaces: [],
  workspacesBase: [],
  workspacesPending: [],
  activeWorkspaceId: null,
  activeWorkspaceBase: null,
  hub: {
    connection: 'unpaired',
    device: null,
    lastConnectedAt: null,
    lastError: null,
    nextRetryAt: null,
    hubUrl: '',
  },
  activity: [],
  update: { state: 'disabled', version: null, progress: null, error: null },
  lock: INITIAL_LOCK_STATUS,
  downloads: [],
  downloadsSeenAt: now,
  networkProfiles: [],
  networkStatuses: {},
  privacyStats: null,
  sync: null,
});
