// Tells of a downloaded update in the desktop's own notices: once for each version, again a day after "Later", and
// never while the person wants quiet or hides the screen.
import { isDndActive } from '../../../shared/app/quiet-hours';
import { compareAppVersions } from '../../../shared/base/app-version';
import { APP_VERSION_PATTERN } from '../../../shared/base/identifiers';
import type { Lang } from '../../../shared/base/language';
import { createRateGate } from '../../base/limits/rate-gate';
import type { Logger } from '../../base/logging/log';
import type { SettingsService } from '../../base/settings/settings-service';
import { createTimerSlot } from '../../base/timing/timer-slot';
import type { Timers } from '../../base/timing/timers';
import type { OsActivationRouter } from '../../desktop/notifications/os-activation-router';
import type { OsNotifier } from '../../desktop/notifications/os-notifier';
import type { PrivacyScreen } from '../../privacy/privacy-screen/contract';
import type { UpdateMemory } from './memory/update-memory';
import { osUpdatedNoticeText, osUpdateNoticeText } from './texts/update-texts';
import type { UpdateStateKeeper } from './update-state';

/**
 * Decides when a downloaded update may be announced, and carries out what the person presses in
 * the notice. An announcement goes through `announce`, `review` and `tell`, and stays in `waiting`
 * while privacy or quiet hours hold it back; changes of either, or a timer, call `review` again.
 * Presses reach `act` from the shown notice or from the activation router. "Later" saves a snooze
 * in memory, from which `armReminder` sets the timer, also in a later run. `start` must be called
 * for the listeners and the router to be connected.
 */
const PREFIX = 'hv-update-';
const GROUP = 'hv-updates';
const SNOOZE_MS = 24 * 60 * 60_000;
const QUIET_RECHECK_MS = 60_000;
const SAME_PRESS_MS = 5_000; // a desktop may tell of one click twice
/**
 * Keeps a reminder that is overdue at startup from appearing at once.
 */
const SOONEST_REMINDER_MS = 5_000;
const INSTALLED_DELAY_MS = 5_000;

/** How it meets the person. */
export type UpdateDesktop = {
  notifications: Pick<OsNotifier, 'show' | 'close'>;
  activations: Pick<OsActivationRouter, 'register'>;
  /** Exists when the updater begins to act. */
  privacy: () => Pick<PrivacyScreen, 'isActive' | 'notificationMode' | 'onChange'>;
  showWindow: () => void;
};
export type UpdateNoticesDeps = {
  desktop: UpdateDesktop;
  state: Pick<UpdateStateKeeper, 'stage' | 'status' | 'noteNotified' | 'noteSnoozed'>;
  memory: Pick<UpdateMemory, 'get' | 'save'>;
  settings: Pick<SettingsService, 'get' | 'onChange'>;
  currentVersion: string;
  platform: string;
  /** False: it cannot be installed now. */
  install: () => boolean;
  openUpdates: (version: string) => void;
  lang: () => Lang;
  now: () => number;
  timers: Timers;
  log: Logger;
};
type Announcement = { version: string; isReminder: boolean };
type Action = 'open' | 'restart' | 'later';

export function createUpdateNotices(deps: UpdateNoticesDeps) {
  const { desktop, state, memory, settings, currentVersion, platform, lang, now, timers, log } = deps;
  const { notifications, activations, privacy, showWindow } = desktop;
  const presses = createRateGate(SAME_PRESS_MS);
  const recheck = createTimerSlot(timers);
  const reminder = createTimerSlot(timers);
  // At most one announcement waits, and a newer one replaces it.
  let waiting: Announcement | null = null;

  // A notice can outlive its update, so the version is compared with the stage again before it is
  // told, installed or reminded of.
  function isCurrent(version: string): boolean {
    const stage = state.stage();
    return stage.state === 'downloaded' && stage.update.version === version;
  }
  const isQuiet = () => isDndActive(settings.get().doNotDisturb, new Date(now()));
  const areWanted = () => settings.get().updates.notifyOs && settings.get().notifications.enabled;

  // `review` empties `waiting` when the matter is settled. Whatever is still there afterwards was
  // put off, and that is logged.
  function announce(next: Announcement) {
    waiting = next;
    review();
    if (waiting) log.info('pengumuman pembaruan ditunda', next);
  }

  // Safe to call at any time: with nothing waiting it merely cancels the timer. `waiting` is
  // cleared when `tell` answers true, which also covers an announcement dropped because its
  // version is no longer ready or notices are switched off.
  function review() {
    recheck.cancel();
    if (waiting && tell(waiting)) waiting = null;
  }

  /** False while it must wait. */
  function tell({ version, isReminder }: Announcement): boolean {
    if (!isCurrent(version)) return true;
    const mode = privacy().notificationMode();
    // No timer is needed here, since the listener set in `start` runs `review` when privacy
    // changes.
    if (mode === 'hold') return false; // its end is told
    if (state.status().notifiedVersion !== version) state.noteNotified(version); // the window tells of it too
    if (!areWanted()) return true;
    if (isQuiet()) {
      // The end of quiet hours raises no event, so the clock is asked again every minute until it
      // has passed.
      recheck.set(QUIET_RECHECK_MS, review);
      return false;
    }
    show(version, isReminder, mode === 'generic');
    return true;
  }

  function show(version: string, isReminder: boolean, isGeneric: boolean) {
    const look = { isGeneric, isReminder, isClickOnly: platform === 'linux' };
    const { title, body, buttons } = osUpdateNoticeText(version, lang(), look);
    const notice = { id: PREFIX + version, group: GROUP, title, body, buttons, closeText: buttons[1] };
    const isShown = notifications.show(notice, {
      onClick: () => act('open', version),
      onButton: (index) => act(index === 0 ? 'restart' : 'later', version),
      onFailed: () => log.warn('notifikasi OS pembaruan gagal; hanya pemberitahuan di aplikasi'),
    });
    log.info('pembaruan diumumkan', { version, isShown, isGeneric, isReminder });
  }

  function act(action: Action, version: string) {
    // The key holds action and version, so a click told twice counts once, while another action on
    // the same notice still goes through.
    if (!presses.allow(`${action} ${version}`, now())) return;
    // Comes before the privacy check, because putting the update off shows nothing on the screen.
    if (action === 'later') return snooze(version);
    if (privacy().isActive()) {
      return log.info('aksi notifikasi pembaruan diabaikan selama Layar Privasi', { action });
    }
    // The order matters: `install` runs just for a restart of the version that is ready. If it
    // answers false, the update page opens instead, so the press still has an effect.
    if (action === 'open' || !isCurrent(version) || !deps.install()) deps.openUpdates(version);
  }

  function snooze(version: string) {
    memory.save({ snooze: { version, until: new Date(now() + SNOOZE_MS).toISOString() } });
    notifications.close(PREFIX + version);
    log.info('pengingat pembaruan ditunda 24 jam', { version });
    armReminder();
  }

  // Rebuilds the timer from memory, so it serves a fresh snooze and one from an earlier run alike.
  // A snooze for another version sets no timer and shows as null.
  function armReminder() {
    reminder.cancel();
    const { snooze: stored } = memory.get();
    const until = stored && isCurrent(stored.version) ? stored.until : null;
    state.noteSnoozed(until);
    // With 2 seconds left, or a time already past, the wait becomes 5 seconds; right after "later"
    // it is the full 24 hours.
    if (until) reminder.set(Math.max(SOONEST_REMINDER_MS, Date.parse(until) - now()), remind);
  }

  function remind() {
    const { snooze: stored } = memory.get();
    if (!stored) return;
    // Cleared first, so the same snooze cannot remind twice.
    memory.save({ snooze: null });
    state.noteSnoozed(null);
    if (isCurrent(stored.version) && privacy().notificationMode() !== 'hold') {
      announce({ version: stored.version, isReminder: true });
    }
  }

  return Object.freeze({
    start() {
      privacy().onChange(review);
      settings.onChange((next, previous) => {
        // Compared by content, so that other settings changes do not cause a review.
        if (JSON.stringify(next.doNotDisturb) !== JSON.stringify(previous.doNotDisturb)) review();
      });
      activations.register(PREFIX, ({ tag, actionIndex }) => {
        const version = tag.slice(PREFIX.length);
        // The tag comes from outside, so its version is checked before use. The notice about a
        // finished update carries the running version, which is not newer, and so just brings up
        // the window.
        const isNewer = APP_VERSION_PATTERN.test(version) && compareAppVersions(version, currentVersion) > 0;
        if (!isNewer) showWindow();
        else act(actionIndex === null ? 'open' : actionIndex === 0 ? 'restart' : 'later', version);
      });
    },
    /** A version is told of once, also across runs. */
    noteReady(version: string) {
      // An already announced version is not told of again, but its snooze still gets a timer
      // below.
      if (version !== state.status().notifiedVersion) announce({ version, isReminder: false });
      armReminder();
    },
    /** The running version came while nobody looked. */
    noteInstalledUnseen() {
      timers.after(INSTALLED_DELAY_MS, () => {
        // Asked when the delay is over, and once: if the moment is unsuitable, this notice is not
        // made up for later.
        if (!areWanted() || isQuiet() || privacy().isActive()) return;
        const id = PREFIX + currentVersion;
        const onClick = () => act('open', currentVersion);
        notifications.show({ id, group: GROUP, ...osUpdatedNoticeText(currentVersion, lang()) }, { onClick });
      });
    },
  });
}
