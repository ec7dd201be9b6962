// What the web dashboard hears when it has asked for an update.
import type { AppUpdateResult } from '../../../../shared/online/hub-frames';
import type { UpdateStatus } from '../../../../shared/online/update-status';

export type InstallWish = NonNullable<AppUpdateResult['install']>;

export function updateReport(status: UpdateStatus, currentVersion: string, install: InstallWish | null = null) {
  const { state, version, progress, disabledReason, rejected, errorCode } = status;
  const base = { current_version: currentVersion, version: null, progress: null, install: null, reason: null };
  const report = (changes: Partial<AppUpdateResult>) => ({ ...base, ...changes }) as AppUpdateResult;
  switch (state) {
    case 'disabled':
      return report({ state: 'disabled', reason: disabledReason ?? 'disabled' });
    case 'available':
      return report({ state: 'downloading', version, progress: 0, install });
    case 'downloading':
      return report({ state: 'downloading', version, progress, install });
    case 'downloaded':
      return report({ state: 'ready', version, install });
    case 'error':
      return report({ state: 'error', version, reason: rejected?.reason ?? errorCode ?? 'unknown' });
    case 'checking':
      return report({ state: 'error', reason: 'timeout' });
    default:
      return report({ state: 'up_to_date' });
  }
}
