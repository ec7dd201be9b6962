// Keeps the application current: when it asks, what it takes, and when it installs.
import { effectiveUpdateChannel } from '../../../shared/app/settings';
import { compareAppVersions } from '../../../shared/base/app-version';
import { CoreError } from '../../../shared/base/core-error';
import type { Unsubscribe } from '../../../shared/base/event';
import { APP_VERSION_PATTERN } from '../../../shared/base/identifiers';
import type { Lang } from '../../../shared/base/language';
import { isPrereleaseVersion } from '../../../shared/online/release-manifest';
import { isWithin } from '../../base/limits/rate-gate';
import type { Logger } from '../../base/logging/log';
import type { SettingsService } from '../../base/settings/settings-service';
import type { Timers } from '../../base/timing/timers';
import { createAnnouncements } from './checks/announcements';
import { createCheckScheduler } from './checks/check-scheduler';
import { createDashboardRequests } from './dashboard/dashboard-requests';
import type { ReadyUpdate, UpdateEngine } from './engine/image-engine';
import { createInstallation, type InstallSteps } from './installation';
import type { UpdateMemory } from './memory/update-memory';
import { createOffers, type DownloadReason, type Rejected } from './offers';
import type { ReleaseKey } from './release/release-keys';
import type { UpdateTestOverrides } from './test-overrides';
import { createIdleInstall } from './unseen/idle-install';
import type { QuietSources } from './unseen/quiet-sources';
import type { FoundMark, RelaunchMarks, WindowState } from './unseen/relaunch-mark';
import { createUnseenInstall } from './unseen/unseen-install';
import { createUpdateNotices, type UpdateDesktop } from './update-notices';
import type { UpdateStateKeeper } from './update-state';

/** What is there before it, and without it. */
export type UpdaterParts = {
  state: UpdateStateKeeper;
  memory: UpdateMemory;
  marks: RelaunchMarks;
  /** What the installation before this start has left. */
  foundMark: FoundMark | null;
  openUpdates: (version: string) => void;
};
export type UpdaterDeps = {
  parts: UpdaterParts;
  engine: UpdateEngine;
  keys: readonly ReleaseKey[];
  currentVersion: string;
  platform: string;
  settings: Pick<SettingsService, 'get' | 'update' | 'onChange'>;
  steps: InstallSteps;
  desktop: UpdateDesktop;
  quiet: QuietSources;
  windowState: () => WindowState;
  /** The services had stopped for an installation that then failed. */
  restartAfterFailedInstall: () => void;
  refreshAccount: (maxDelayMs: number) => void;
  onRejected: (rejected: Rejected) => void;
  onWindowFocused: (listener: () => void) => Unsubscribe;
  onWake: (listener: () => void) => Unsubscribe;
  random?: () => number;
  /** Shorter in tests. */
  timing?: Partial<Pick<UpdateTestOverrides, 'maxSpreadMs' | 'idlePollMs'>>;
  lang: () => Lang;
  now: () => number;
  timers: Timers;
  log: Logger;
};

export type Updater = ReturnType<typeof createUpdater>;

/**
 * Shortest time between two checks set off by noteLatestVersion, so that news repeated by the
 * account leads to one check per half hour at most.
 */
const ACCOUNT_HINT_GAP_MS = 30 * 60_000;

/**
 * The pieces call one another through closures: whyDownload reads dashboard, takeReady reads
 * notices and onFileMissing calls checkNow, all constants set further down. No factory may run
 * these callbacks while it is still being built, or the read throws a ReferenceError. The
 * listeners for settings, focus and wake are attached in start(), not here.
 */
export function createUpdater(deps: UpdaterDeps) {
  const { engine, keys, currentVersion, platform, settings, steps, desktop, quiet, lang, now, timers, log } = deps;
  const { state, memory, marks, foundMark, openUpdates } = deps.parts;
  const { maxSpreadMs, idlePollMs } = deps.timing ?? {};
  const channel = () => effectiveUpdateChannel(settings.get());
  const { status } = state;

  const installation = createInstallation({ engine, state, steps, timers, log });
  // The order decides which reason is named when several hold: with auto off, a mandatory release
  // and a dashboard request pending, it is 'mandatory'. Null means that nothing but a person's
  // click asks for the download.
  const whyDownload = (): DownloadReason | null => {
    if (settings.get().updates.auto) return 'automatic';
    if (status().mandatory) return 'mandatory';
    return dashboard.isPending() ? 'remote' : null;
  };
  function takeReady(update: ReadyUpdate, reason: DownloadReason) {
    // A download that only the dashboard wanted does not install on quit. With auto off and
    // nothing mandatory, 'remote' gives false and 'user' gives true; auto or a mandatory status
    // makes it true for 'remote' too.
    const installsOnQuit = reason !== 'remote' || settings.get().updates.auto || status().mandatory === true;
    state.ready({ update, installsOnQuit });
    // Comes after state.ready, because the install() handed to the notices acts only on a stage
    // that is 'downloaded'.
    notices.noteReady(update.version);
  }
  const offers = createOffers({
    engine,
    state,
    memory,
    keys,
    currentVersion,
    platform,
    channel,
    whyDownload,
    onReady: takeReady,
    onRejected: deps.onRejected,
    now,
    log,
  });
  const scheduler = createCheckScheduler({
    now,
    timers,
    random: deps.random ?? Math.random,
    announceMaxJitterMs: maxSpreadMs,
    check: offers.check,
    isAutomatic: () => settings.get().updates.auto,
    // A skip because a check is already running is left out of the log.
    onSkipped: (reason, why) => why === 'in_flight' || log.debug('cek pembaruan dilewati', { reason, why }),
  });
  /** False: it did not come to it. A failure is thrown, so that whoever clicked reads the reason there. */
  async function installForPerson(): Promise<boolean> {
    // 'failed' and 'no room' become an error with the text that the state holds; 'under way' gives
    // true and whatever else comes back gives false.
    const outcome = await installation.install({ isAsked: true });
    if (outcome === 'failed' || outcome === 'no room') throw new CoreError('update_failed', status().error ?? '');
    return outcome === 'under way';
  }
  const notices = createUpdateNotices({
    desktop,
    state,
    memory,
    settings,
    currentVersion,
    platform,
    // Answers at once whether an installation was begun, not whether it succeeds. The version is
    // read beforehand, since a failure arrives later, when the stage may no longer hold this
    // update.
    install() {
      const stage = state.stage();
      if (stage.state !== 'downloaded') return false;
      const { version } = stage.update;
      installForPerson().catch(() => openUpdates(version)); // which tells the reason
      return true;
    },
    openUpdates,
    lang,
    now,
    timers,
    log,
  });
  const dashboard = createDashboardRequests({
    currentVersion,
    state,
    check: () => scheduler.runNow('app.update'),
    // The reason 'remote' comes back in takeReady, where it decides about installing on quit.
    download: () => void offers.download('remote'),
    install: installForPerson,
    quiet,
    now,
    timers,
    log,
  });
  const unseen = createUnseenInstall({
    marks,
    state,
    memory,
    installation,
    windowState: deps.windowState,
    // The stage still points to a file that is gone, so it is dropped before the new check begins.
    onFileMissing() {
      state.dropped();
      void checkNow();
    },
    restartAfterFailedInstall: deps.restartAfterFailedInstall,
    log,
  });
  const idleInstall = createIdleInstall({
    // Settings are read at each call, so a change counts from the next question on.
    // autoInstallIdle has no effect while auto is off.
    isWanted() {
      const { auto, autoInstallIdle } = settings.get().updates;
      return auto && autoInstallIdle && unseen.mayTry();
    },
    quiet,
    install: unseen.install,
    pollMs: idlePollMs,
    now,
    timers,
    log,
  });
  const checkNow = () => scheduler.runNow('manual');
  // Null until the first accepted hint, which the gap therefore cannot hold back. It is not saved,
  // so a new start begins with null again.
  let accountHintAt: number | null = null;

  function followSettings(next: ReturnType<typeof settings.get>, previous: typeof next) {
    // The schedule is renewed in both directions, but only switching auto on also fetches what is
    // already on offer, without waiting for the next check.
    if (next.updates.auto !== previous.updates.auto) {
      scheduler.reschedule();
      if (next.updates.auto) void offers.download('automatic');
    }
    // Compares the effective channels, so a change of settings that leaves the channel as it was
    // starts no check.
    if (effectiveUpdateChannel(next) !== effectiveUpdateChannel(previous)) {
      state.noteChannel(channel());
      // What is on offer came from the previous channel. An update in another state, such as one
      // already downloaded, is not dropped here.
      if (status().state === 'available') state.dropped();
      void checkNow();
    }
    if (next.language !== previous.language) state.noteLanguage();
    idleInstall.review();
  }

  return Object.freeze({
    takeReady,
    /** Also tries a release again that could not start: the person may have mended the cause. */
    check() {
      // Has to be cleared before the check starts, or the check would still find the release
      // marked as unstartable.
      if (memory.get().unstartableRelease) memory.save({ unstartableRelease: null });
      return checkNow();
    },
    /** An update that is only on offer is downloaded first. */
    install: () => (status().state === 'available' ? offers.download('user') : installForPerson()),
    remoteUpdate: dashboard.handle,
    pendingInstall: dashboard.pendingInstall,
    respondRemote: dashboard.respondRemote,
    noteAnnouncement: createAnnouncements({
      currentVersion,
      memory,
      askForCheck: scheduler.noteAnnouncement,
      refreshAccount: deps.refreshAccount,
      now,
      log,
    }),
    /** The vendor no longer serves this version. */
    meetRequirement() {
      // An offer is downloaded and a running check or download is left to finish. A finished
      // download is enough unless it is itself too old; then, and in the other states, a new check
      // is made.
      const { state: phase } = status();
      if (phase === 'available') void offers.download('mandatory');
      else if (phase !== 'downloading' && phase !== 'checking' && (phase !== 'downloaded' || offers.isDownloadTooOld()))
        void checkNow();
    },
    /** The account has heard of a newer version. */
    noteLatestVersion(version: string | null) {
      // The pattern is tested first, so only well-formed versions are compared. An equal version
      // compares as 0 and is ignored like an older one.
      if (!version || !APP_VERSION_PATTERN.test(version) || compareAppVersions(version, currentVersion) <= 0) return;
      // Ignored hints do not move accountHintAt, so they cannot prolong the wait: after a hint at
      // 10:00, one at 10:20 is dropped and one at 10:31 checks again.
      if (accountHintAt !== null && isWithin(accountHintAt, ACCOUNT_HINT_GAP_MS, now())) return;
      accountHintAt = now();
      log.info('versi terbaru dari akun lebih baru; memeriksa pembaruan', { version });
      void checkNow();
    },
    start() {
      // Whoever runs a beta wants the next one, unless they have said otherwise.
      if (settings.get().updates.beta === undefined && isPrereleaseVersion(currentVersion)) {
        settings.update({ updates: { beta: true } });
        // followSettings is not attached yet, so the new channel is reported by hand. Attached
        // earlier, it would also start a check of its own here.
        state.noteChannel(channel());
      }
      // Call start() once: the handles for unsubscribing are not kept, and a second call would
      // attach the listeners again.
      settings.onChange(followSettings);
      state.onChange(idleInstall.review);
      notices.start();
      if (unseen.readOutcome(foundMark, currentVersion)) notices.noteInstalledUnseen();
      deps.onWindowFocused(() => {
        unseen.noteWindowWanted();
        scheduler.noteReturn('focus');
      });
      deps.onWake(() => scheduler.noteReturn('wake'));
      // Comes last, so that what the first check changes already reaches the listeners above.
      scheduler.start();
    },
    installOnQuit: installation.installOnQuit,
    noteWindowWanted: unseen.noteWindowWanted,
  });
}
