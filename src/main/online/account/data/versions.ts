// Tells the updater which versions the vendor still serves, and which is the newest.
import { compareAppVersions } from '../../../../shared/base/app-version';
import { attempt } from '../../../../shared/base/attempt';
import type { ConfigParts } from '../../../../shared/online/remote-config';
import type { UpdateService } from '../../updater/contract';
import type { AccountContext } from '../account-context';
import type { AppFacts } from '../api/client-info';
import type { SessionKeeper } from '../session/session-keeper';

/**
 * Both versions are read from the session's profile at each call, so no copy here can go stale.
 * The updater is looked up only when there is something to tell it.
 */
export type VersionsDeps = {
  app: AppFacts;
  sessions: SessionKeeper;
  updates: () => Pick<UpdateService, 'requireVersion' | 'noteLatestVersion'>;
  /** The server has answered in this run and can be reached: an old or unreachable word locks nobody out. */
  isCurrent: () => boolean;
};

export function createVersions({ log, publish }: AccountContext, { app, sessions, updates, isCurrent }: VersionsDeps) {
  // Undefined means nothing has been told yet. It differs from null, the word for no requirement,
  // so the first sync gets through even with null.
  let lastRequired: string | null | undefined;

  const minimum = () => sessions.get()?.profile.minSupportedVersion ?? null;
  // Without a minimum the version is compared with itself, which gives 0 and so counts as
  // supported.
  const versionUnsupported = () => compareAppVersions(app.version, minimum() ?? app.version) < 0;
  const updateRequired = () => versionUnsupported() && isCurrent();
  const tell = (news: () => void) => attempt(news, (err) => log.warn('versi gagal diteruskan ke pembaru', { err }));

  function syncRequiredVersion() {
    // While the server's word is not current, null goes out in place of an earlier requirement.
    const required = updateRequired() ? minimum() : null;
    if (required === lastRequired) return;
    lastRequired = required;
    tell(() => updates().requireVersion(required));
  }

  function tellUpdater() {
    // Forgets the last word, so the updater hears the required version again even when it has not
    // changed.
    lastRequired = undefined;
    syncRequiredVersion();
    tell(() => updates().noteLatestVersion(sessions.get()?.profile.latestVersion ?? null));
  }

  return Object.freeze({
    versionUnsupported,
    updateRequired,
    syncRequiredVersion,
    tellUpdater,
    applyDesktopUpdates({ min_supported_version: minSupportedVersion, latest }: ConfigParts['desktop_updates']) {
      const profile = sessions.get()?.profile;
      const latestVersion = latest[app.platform];
      if (!profile) return;
      if (profile.minSupportedVersion === minSupportedVersion && profile.latestVersion === latestVersion) return;
      // Must come before tellUpdater, which reads both versions back from the session.
      sessions.setProfile({ ...profile, minSupportedVersion, latestVersion });
      log.info('versi dari konfigurasi diterapkan', { minSupportedVersion, latestVersion });
      tellUpdater();
      publish();
    },
  });
}
