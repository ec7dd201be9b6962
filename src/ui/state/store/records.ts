// Setters of the slices that the core replaces as a whole.
import type { AppInfo } from '../../../shared/app/app-info';
import type { HubStatus } from '../../../shared/online/hub-status';
import type { SyncStatus } from '../../../shared/online/sync-status';
import type { UpdateStatus } from '../../../shared/online/update-status';
import type { LockStatus } from '../../../shared/privacy/lock-status';
import type { NetworkProfile, NetworkProfileStatuses } from '../../../shared/privacy/network-profile';
import type { PrivacyStats } from '../../../shared/privacy/privacy-stats';
import type { DownloadItem } from '../../../shared/services/download-item';
import { useAppStore } from './app-store';

/**
 * The phase becomes 'ready' even when `partialFailure` is true. Both go in with one call, so no
 * subscriber sees the new phase with the old flag.
 */
export const setBooted = (partialFailure: boolean) => useAppStore.setState({ phase: 'ready', partialFailure });
export const setAppInfo = (appInfo: AppInfo) => useAppStore.setState({ appInfo });
export const setMaximized = (maximized: boolean) => useAppStore.setState({ maximized });
export const setHub = (hub: HubStatus) => useAppStore.setState({ hub });
export const setUpdate = (update: UpdateStatus) => useAppStore.setState({ update });
/**
 * The lock record is replaced whole, not merged. A record that arrives without `lockedServices`
 * therefore makes `isServiceLocked` answer false for every id.
 */
export const setLock = (lock: LockStatus) => useAppStore.setState({ lock });
export const setDownloads = (downloads: readonly DownloadItem[]) => useAppStore.setState({ downloads });
/**
 * Keeps the moment of the call in milliseconds since the epoch, by this machine's clock.
 */
export const markDownloadsSeen = () => useAppStore.setState({ downloadsSeenAt: Date.now() });
/**
 * setState merges only the top level of the state: the other slices stay, but a profile that the
 * new list lacks is gone. The statuses are a slice of their own, so until `setNetworkStatuses`
 * runs they may still speak of the former profiles.
 */
export const setNetworkProfiles = (networkProfiles: readonly NetworkProfile[]) =>
  useAppStore.setState({ networkProfiles });
export const setNetworkStatuses = (networkStatuses: NetworkProfileStatuses) =>
  useAppStore.setState({ networkStatuses });
export const setPrivacyStats = (privacyStats: PrivacyStats) => useAppStore.setState({ privacyStats });
export const setSync = (sync: SyncStatus) => useAppStore.setState({ sync });
