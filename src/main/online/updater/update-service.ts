// What is known of updates at any time. Where there can be any, `start` loads the updater, which finds and installs them.
import { effectiveUpdateChannel } from '../../../shared/app/settings';
import { compareAppVersions } from '../../../shared/base/app-version';
import { createEvent } from '../../../shared/base/event';
import { APP_VERSION_PATTERN } from '../../../shared/base/identifiers';
import type { Lang } from '../../../shared/base/language';
import type { UpdateStatus } from '../../../shared/online/update-status';
import type { Logger } from '../../base/logging/log';
import type { SettingsService } from '../../base/settings/settings-service';
import type { UpdateService } from './contract';
import { updateReport } from './dashboard/update-report';
import { createUpdateMemory } from './memory/update-memory';
import type { DisabledReason } from './release-facts';
import { createRelaunchMarks, startStateAfter } from './unseen/relaunch-mark';
import { createUpdateState } from './update-state';
import type { Updater, UpdaterParts } from './updater';

/**
 * Answers every question about updates, whether or not an updater exists. Creating the service
 * reads the memory, notes the running version and takes the relaunch mark, so status and start
 * state are known before `start`. `start` loads the updater unless there is a reason against it.
 * Requests go through `ask`, which waits for the loading, passes the step on if there is an
 * updater, and returns the status. The updater shares `state`, `memory` and `marks` with the
 * service, so what it does shows up in the same status.
 */
export type UpdateServiceDeps = {
  /** Why there are no updates. */
  disabledReason: DisabledReason | null;
  /** The origin of the website, which also offers the releases. */
  site: string;
  loadUpdater: (parts: UpdaterParts) => Promise<Updater>;
  currentVersion: string;
  userData: string;
  settings: Pick<SettingsService, 'get'>;
  lang: () => Lang;
  now: () => number;
  log: Logger;
};

export function createUpdateService(deps: UpdateServiceDeps) {
  const { disabledReason, site, loadUpdater, currentVersion, userData, settings, lang, now, log } = deps;
  const memory = createUpdateMemory({ userData, log });
  const openWanted = createEvent<{ version: string }>((err) => log.warn('permintaan buka pembaruan gagal', { err }));

  const { lastRunVersion } = memory.get();
  // 0.5.6 before and 0.6.0 now is an upgrade. A first run, with null, and a return to an older
  // version are not.
  const isUpgraded = lastRunVersion !== null && compareAppVersions(lastRunVersion, currentVersion) < 0;
  // Saved after the old value was read, so the upgrade is reported in one run and not in the next.
  // A version of unusual form is not stored.
  if (lastRunVersion !== currentVersion && APP_VERSION_PATTERN.test(currentVersion)) {
    memory.save({ lastRunVersion: currentVersion });
  }
  const state = createUpdateState({
    disabledReason,
    site,
    justUpdatedFrom: isUpgraded ? lastRunVersion : null,
    channel: effectiveUpdateChannel(settings.get()),
    memory,
    lang,
    log,
  });
  const { status } = state;
  const marks = createRelaunchMarks({ userData, now, log });
  // Taken once here and kept, since both `startState` and the updater need it.
  const foundMark = marks.take();

  /** Null also until `loading` is done. */
  let updater: Updater | null = null;
  // Resolved from the beginning, so a request made before `start`, or where updates are disabled,
  // gets the status instead of waiting forever.
  let loading = Promise.resolve();

  async function load() {
    const openUpdates = (version: string) => openWanted.emit({ version });
    // The updater becomes visible to the others when it is loaded, and is started in the same
    // turn, before any waiting `ask` goes on.
    updater = await loadUpdater({ state, memory, marks, foundMark, openUpdates });
    updater.start();
  }
  /** Where there are no updates, nothing happens. Answers how it stands then. */
  async function ask(step: (updater: Updater) => unknown): Promise<UpdateStatus> {
    // A request that comes during the loading waits for it and is then carried out, not lost.
    await loading;
    if (updater) await step(updater);
    return status();
  }

  return Object.freeze({
    status,
    onChange: state.onChange,
    onOpenWanted: openWanted.on,
    startState: () => startStateAfter(foundMark, currentVersion),
    markSeen(version: string) {
      // A version other than the one now shown is ignored, and a repeated call saves nothing.
      if (version === status().version && version !== status().seenVersion) {
        state.noteSeen(version);
      }
      return status();
    },
    check: () => ask(({ check }) => check()),
    install: () => ask(({ install }) => install()),
    remoteRespond: (choice) => ask(({ respondRemote }) => respondRemote(choice)),

    appStatus() {
      // An installation under way also appears as `downloaded` here, because the status does not
      // tell the two apart.
      const { state: shown, version, progress } = status();
      return {
        state: shown,
        version: version !== null && APP_VERSION_PATTERN.test(version) ? version : null,
        progress: shown === 'downloading' ? progress : null,
        install: updater?.pendingInstall() ?? null,
      };
    },
    async remoteUpdate(payload) {
      // Does not use `ask`, because the dashboard expects a report, not the status. Without an
      // updater the report is made from the status alone.
      await loading;
      return updater ? updater.remoteUpdate(payload) : updateReport(status(), currentVersion);
    },
    // Not awaited: whoever passes on the announcement has no use for the outcome.
    handleAnnouncement: (frame) => void ask(({ noteAnnouncement }) => noteAnnouncement(frame)),

    requireVersion(version) {
      // With 0.5.6 running, a required 0.7.0 is noted. A required 0.5.0, or null, clears an
      // earlier requirement.
      const isOlder = version !== null && compareAppVersions(currentVersion, version) < 0;
      const requiredVersion = isOlder ? version : null;
      if (requiredVersion !== status().requiredVersion) {
        log.info('versi minimum akun berubah', { requiredVersion, currentVersion });
        state.noteRequired(requiredVersion);
      }
      // Stands outside the comparison above, so that the same requirement told again still makes
      // the updater look for a release.
      if (isOlder) void ask(({ meetRequirement }) => meetRequirement());
    },
    noteLatestVersion: (version) => void ask(({ noteLatestVersion }) => noteLatestVersion(version)),

    start() {
      // With a reason, `updater` stays null for the whole run, and the requests below and above
      // answer without doing anything.
      if (disabledReason) log.info('pembaruan otomatis nonaktif', { reason: disabledReason });
      else loading = load();
    },
    /** In the last moment of the process. Answers the image that has taken the old one's place. */
    installOnQuit: () => updater?.installOnQuit() ?? null,
    /** Somebody has asked for the window while an installation goes on. */
    noteWindowWanted: () => updater?.noteWindowWanted(),
  } satisfies UpdateService & Record<string, unknown>);
}
