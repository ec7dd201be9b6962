// Which of the server's notices about updates still apply to this version.
import { compareAppVersions } from '../../../../shared/base/app-version';
import { APP_VERSION_PATTERN } from '../../../../shared/base/identifiers';
import type { UpdateState } from '../../../../shared/online/update-status';
import type { Profile } from '../session/session-record';

/** The updater shows these by itself. */
const UPDATER_BUSY: readonly UpdateState[] = ['available', 'downloading', 'downloaded'];

/**
 * Each notice is judged by its code alone, against the profile's versions and the updater's state.
 * The order of the notices stays as it came.
 */
export function filterUpdateNotices(
  { notices, minSupportedVersion, latestVersion }: Pick<Profile, 'notices' | 'minSupportedVersion' | 'latestVersion'>,
  appVersion: string,
  updaterState: UpdateState,
) {
  // A null target or a version that fails the pattern counts as not reached, so the notice stays.
  // An equal version counts as reached: with 1.4.0 running and a minimum of 1.4.0, update_required
  // is dropped.
  const reaches = (target: string | null) =>
    target !== null &&
    [appVersion, target].every((version) => APP_VERSION_PATTERN.test(version)) &&
    compareAppVersions(appVersion, target) >= 0;

  return notices.filter(({ code }) => {
    if (code === 'update_required') return !reaches(minSupportedVersion);
    if (code === 'update_required_soon') return !reaches(latestVersion);
    if (code === 'update_available') return !UPDATER_BUSY.includes(updaterState) && !reaches(latestVersion);
    return true;
  });
}
