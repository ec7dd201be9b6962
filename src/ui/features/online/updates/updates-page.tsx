// The settings of updates: where they stand, the one thing to do about it, and how they come.
import { CircleAlert, CircleCheck, Clock, Download, type LucideIcon, RefreshCw, Rocket } from 'lucide-react';
import { useEffect } from 'react';
import { effectiveUpdateChannel } from '../../../../shared/app/settings';
import { rejectionOffersDownloads, type UpdateRejectReason } from '../../../../shared/online/release-manifest';
import type { UpdateState, UpdateStatus } from '../../../../shared/online/update-status';
import { Button } from '../../../kit/controls/button';
import { Callout } from '../../../kit/controls/callout';
import { cn } from '../../../kit/controls/class-names';
import { InfoTip } from '../../../kit/controls/info-tip';
import { ProgressBar } from '../../../kit/controls/progress-bar';
import { Spinner } from '../../../kit/controls/spinner';
import { StatusBadge } from '../../../kit/icons/status-badge';
import { SettingsPageHeader, SettingsStack } from '../../../kit/settings-pages/settings-page-header';
import { SwitchSetting } from '../../../kit/settings-widgets/setting-row';
import { SettingsSection } from '../../../kit/settings-widgets/settings-section';
import { openInBrowser } from '../../../logic/actions/core-requests';
import { updateSettings } from '../../../logic/actions/settings';
import { toast } from '../../../logic/toasts/toast-queue';
import { selectHvChatSlotStates, useHvChatShellStore } from '../../../state/chat/hv-chat-shell-store';
import { useAppStore } from '../../../state/store/app-store';
import { useNow } from '../../../texts/clocks';
import { formatRelative, formatTimeOrDate } from '../../../texts/time-format';
import { useTranslator } from '../../../texts/ui-translator';
import { showReleaseNotes, useReleaseNotes } from './release-notes-dialog';
import { checkForUpdates, installUpdate, markUpdateSeen } from './update-actions';
import {
  getUpdatesTranslator,
  rejectedAdvice,
  rejectedReasonText,
  updateProgressPercent,
  useSitePages,
  useUpdatesTranslator,
} from './update-words';

/**
 * Partial on purpose of the lookup in StateCard: a state without an entry falls back to RefreshCw,
 * and checking and downloading show a spinner instead.
 */
const ICONS: Partial<Record<UpdateState, LucideIcon>> = {
  error: CircleAlert,
  downloaded: Rocket,
  'not-available': CircleCheck,
  available: Download,
};
/**
 * Maps a reason from the status to the last part of its text key: 'linux-package' leads to
 * `settings.updates.disabledReason.linuxPackage`. A new reason needs an entry here and a text, or
 * the general sentence is shown.
 */
const DISABLED_REASON_KEYS = {
  dev: 'dev',
  'linux-package': 'linuxPackage',
  'appimage-readonly': 'appimageReadonly',
  'no-config': 'noConfig',
  unsupported: 'unsupported',
} as const;
const ERROR_KEYS = {
  offline: 'offline',
  server: 'server',
  checksum: 'checksum',
  'disk-full': 'diskFull',
  permission: 'permission',
  signature: 'signature',
  unknown: 'unknown',
} as const;
/**
 * Looks at own keys only, so an inherited name such as 'constructor' is not taken for an entry.
 * Null, undefined, an empty or an unknown name give undefined, on which the callers fall back to a
 * general text.
 */
const keyIn = <Keys extends object>(keys: Keys, name: string | null | undefined): Keys[keyof Keys] | undefined =>
  name && Object.hasOwn(keys, name) ? keys[name as keyof Keys] : undefined;

/**
 * Picks the one sentence of the state card. Disabled and error come first because their text
 * depends on a reason or code; the remaining states build their key from the state itself.
 */
function useStateText(status: UpdateStatus): string {
  const { t } = useTranslator();
  const site = useAppStore(({ appInfo }) => appInfo.site);
  const { state, version, disabledReason, errorCode, error, rejected } = status;
  if (state === 'disabled') {
    const reason = keyIn(DISABLED_REASON_KEYS, disabledReason);
    return reason ? t(`settings.updates.disabledReason.${reason}`) : t('settings.updates.state.disabled');
  }
  if (state === 'error') {
    // A signature error with a known refused version names that version. It must be asked before
    // the lookup below, where 'signature' also has an entry and would give the general text.
    if (rejected && errorCode === 'signature')
      return t('settings.updates.state.rejected', { version: rejected.version });
    const known = keyIn(ERROR_KEYS, errorCode);
    // Each known code gets the host as `server`, whether or not its text uses it. `new URL` throws
    // on anything but an absolute address, so appInfo.site must be one by the time an error is
    // shown. An unknown code shows the raw error, or nothing in its place when that is null.
    return known
      ? t(`settings.updates.errors.${known}`, { server: new URL(site).host })
      : t('settings.updates.state.error', { error: error ?? '' });
  }
  // The text key of 'not-available' is written in camel case; the other states that get here are
  // used as they are. Version and progress are passed for all of them, with an empty string for a
  // missing version.
  const key = state === 'not-available' ? 'notAvailable' : state;
  return t(`settings.updates.state.${key}`, { version: version ?? '', progress: updateProgressPercent(status) });
}

/**
 * Shown above the state card for as long as the status carries `rejected`, whatever the state is.
 * It gets the refused version and the reason, which may be a string that the texts don't know.
 */
function RejectedNotice({ version, reason }: NonNullable<UpdateStatus['rejected']>) {
  const translator = useUpdatesTranslator();
  const { t } = translator;
  const site = useSitePages();
  // Decides on the button alone. rejectedAdvice asks the same question for its wording, except for
  // 'cannot_start', which it answers earlier.
  const needsDownload = rejectionOffersDownloads(reason as UpdateRejectReason);
  const title = t('rejected.banner', { version, reason: rejectedReasonText(translator, reason) });
  // The callout shows the settings text, and the tip beside it the 'body' one, both for the same
  // version and reason.
  const advice = (place: 'body' | 'settingsBody') =>
    rejectedAdvice(translator, { version, reason }, place, site.downloadsName);
  return (
    <Callout
      tone="warning"
      title={title}
      action={
        needsDownload && (
          <Button size="sm" onClick={() => void openInBrowser(site.downloads)}>
            {t('rejected.openDownloads')}
          </Button>
        )
      }
    >
      {advice('settingsBody')} <InfoTip label={title} content={advice('body')} />
    </Callout>
  );
}

/**
 * Tells when the last check was, how updates come and whether the reminder sleeps. The line about
 * automatic or manual checks is left out while updates are disabled, since neither would apply.
 */
function Schedule({ lastCheckAt, state, snoozedUntil }: UpdateStatus) {
  const { t } = useUpdatesTranslator();
  // Needed beside the updates translator for the language of the time formats and for the "just
  // now" text, which is in the general dictionary.
  const root = useTranslator();
  // One clock value serves the relative time and the snooze, so a snooze whose end is not later
  // than `now` is no longer mentioned.
  const now = useNow();
  const isAutomatic = useAppStore(({ settings }) => settings.updates.auto);
  // The chip follows the channel that is in effect, while the switch further down shows the stored
  // `updates.beta`.
  const isBeta = useAppStore(({ settings }) => effectiveUpdateChannel(settings) === 'beta');
  return (
    <div className="mt-1 flex gap-1.5 text-caption text-muted">
      <Clock aria-hidden className="mt-px size-3.5 shrink-0" />
      <div>
        <p className="flex items-center gap-2">
          {lastCheckAt
            ? t('schedule.lastChecked', { time: formatRelative(lastCheckAt, now, root.lang, root.t('time.justNow')) })
            : t('schedule.never')}
          {isBeta && <StatusBadge tone="accent">{t('beta.chip')}</StatusBadge>}
        </p>
        {state !== 'disabled' && <p>{t(isAutomatic ? 'schedule.auto' : 'schedule.manual')}</p>}
        {snoozedUntil && Date.parse(snoozedUntil) > now && (
          <p>{t('schedule.snoozed', { time: formatTimeOrDate(snoozedUntil, now, root.lang) })}</p>
        )}
      </div>
    </div>
  );
}

/**
 * Offers the steps that fit the state. installUpdate stands behind both "download" and "install":
 * the label changes with the state, the call does not. The download button appears only with
 * automatic updates off.
 */
function Actions({ state, disabledReason }: UpdateStatus) {
  const { t } = useTranslator();
  const site = useSitePages();
  const isAutomatic = useAppStore(({ settings }) => settings.updates.auto);
  // Blocks the check button while a check or download runs, or when updates are disabled. In the
  // error state that button is replaced by a retry, which makes the same call.
  const isBusy = state === 'disabled' || state === 'checking' || state === 'downloading';
  return (
    <div className="flex flex-wrap justify-end gap-2">
      {state !== 'error' && (
        <Button disabled={isBusy} onClick={() => void checkForUpdates()}>
          <RefreshCw aria-hidden className={cn(state === 'checking' && 'animate-spin')} />
          {t('settings.updates.check')}
        </Button>
      )}
      {disabledReason === 'linux-package' && (
        <Button onClick={() => void openInBrowser(site.packages)}>{t('settings.updates.openDownloads')}</Button>
      )}
      {state === 'error' && <Button onClick={() => void checkForUpdates()}>{t('common.retry')}</Button>}
      {state === 'available' && !isAutomatic && (
        <Button variant="primary" onClick={() => void installUpdate()}>
          {t('settings.updates.download')}
        </Button>
      )}
      {state === 'downloaded' && (
        <Button variant="primary" onClick={() => void installUpdate()}>
          {t('settings.updates.install')}
        </Button>
      )}
    </div>
  );
}

/**
 * Brings together the sentence, the schedule and the buttons for one status. The sentence sits in
 * a `role="status"` region, so assistive technology can announce a change of state.
 */
function StateCard({ status }: { status: UpdateStatus }) {
  const { t } = useTranslator();
  const words = useUpdatesTranslator();
  // This is the version that is running, not the one on offer: the title and the release notes
  // refer to it, while `status.version` appears in the sentence.
  const version = useAppStore(({ appInfo }) => appInfo.version);
  const text = useStateText(status);
  // A version without notes gets no link, so the dialog isn't opened on an empty list from here.
  const hasNotes = useReleaseNotes(version).length > 0;
  const { state } = status;
  // Counts from 0 to 100. The bar takes a fraction, so 45 is passed to it as 0.45, while its label
  // gets 45.
  const progress = updateProgressPercent(status);
  const Icon = ICONS[state] ?? RefreshCw;
  const isWorking = state === 'checking' || state === 'downloading';
  return (
    <SettingsSection title={t('settings.updates.current', { version })}>
      <div className="flex flex-col gap-3 p-4">
        <div className="flex items-start gap-3" role="status">
          {isWorking ? (
            <Spinner className="mt-0.5 size-5" />
          ) : (
            <Icon
              aria-hidden
              className={cn(
                'mt-0.5 size-5 shrink-0 text-muted',
                state === 'error' && 'text-danger',
                state === 'not-available' && 'text-success',
              )}
            />
          )}
          <div className="min-w-0 flex-1">
            <p className={cn('font-medium text-body-sm', state === 'error' && 'text-danger')}>{text}</p>
            {state === 'downloading' && (
              <ProgressBar className="mt-2" value={progress / 100} label={t('a11y.progress', { value: progress })} />
            )}
            <Schedule {...status} />
            {hasNotes && (
              <Button variant="link" size="sm" className="mt-1.5" onClick={() => showReleaseNotes(version)}>
                {words.t('notes.open', { version })}
              </Button>
            )}
          </div>
        </div>
        <Actions {...status} />
      </div>
    </SettingsSection>
  );
}

async function setBeta(beta: boolean) {
  // Nothing is announced when updateSettings resolves to a falsy value. The language is read after
  // the wait, so the message comes in the one that is set by then. Joining and leaving share one
  // toast id.
  if (!(await updateSettings({ updates: { beta } }))) return;
  toast.info(getUpdatesTranslator().t(beta ? 'beta.joined' : 'beta.left'), { id: 'update-beta' });
}

/** Messages on their way keep an update that installs itself waiting for a while. */
function UnsentNotice() {
  const { t } = useUpdatesTranslator();
  const chat = useHvChatShellStore();
  // One chat slot with a message being confirmed or held is enough: confirming 0 and held 1 in any
  // slot shows the notice. With no slots `some` is false, and React renders nothing for it.
  const isWaiting = selectHvChatSlotStates(chat).some(({ unsent }) => unsent.confirming + unsent.held > 0);
  return isWaiting && <Callout>{t('waitHvChat')}</Callout>;
}

/**
 * Reads the status and the settings from the store and hands them down. The switches keep no state
 * of their own: each sends only its own field to updateSettings and shows what the store then
 * holds. Their anchors match the ids of the search entries in updatesSection, so the two must
 * change together.
 */
export function UpdatesSettingsPage() {
  const { t } = useTranslator();
  const words = useUpdatesTranslator();
  const status = useAppStore(({ update }) => update);
  const updates = useAppStore(({ settings }) => settings.updates);
  const { state, version, seenVersion, rejected } = status;
  // Having this page open counts as having seen a downloaded version. The effect reports it, and
  // once seenVersion equals the version, `unseen` is null and updatePillState no longer returns
  // 'ready' for it.
  const unseen = state === 'downloaded' && version !== seenVersion ? version : null;
  // Depends on the version string only, so other changes of the status don't report it again,
  // while a newer download does. It is an effect because marking must not happen during a render.
  useEffect(() => {
    if (unseen) markUpdateSeen(unseen);
  }, [unseen]);
  // Locks the switches but leaves their stored values visible. Installing when idle also needs
  // automatic updates, so its switch is locked without them, too. A missing `updates.beta` reads
  // as off.
  const isOff = state === 'disabled';

  return (
    <SettingsPageHeader section="updates">
      <SettingsStack>
        {rejected && <RejectedNotice {...rejected} />}
        <StateCard status={status} />
        {state === 'downloaded' && updates.auto && updates.autoInstallIdle && <UnsentNotice />}
        <SettingsSection>
          <SwitchSetting
            anchor="updates.auto"
            label={t('settings.updates.auto')}
            description={t('settings.updates.autoBody')}
            disabled={isOff}
            checked={updates.auto}
            onChange={(auto) => void updateSettings({ updates: { auto } })}
          />
          <SwitchSetting
            anchor="updates.autoInstallIdle"
            label={words.t('autoInstallIdle')}
            description={words.t('autoInstallIdleBody')}
            info={words.t('autoInstallIdleInfo')}
            disabled={isOff || !updates.auto}
            checked={updates.autoInstallIdle}
            onChange={(autoInstallIdle) => void updateSettings({ updates: { autoInstallIdle } })}
          />
          <SwitchSetting
            anchor="updates.notifyOs"
            label={words.t('notifyOs')}
            description={words.t('notifyOsBody')}
            disabled={isOff}
            checked={updates.notifyOs}
            onChange={(notifyOs) => void updateSettings({ updates: { notifyOs } })}
          />
          <SwitchSetting
            anchor="updates.beta"
            label={words.t('beta.label')}
            description={words.t('beta.body')}
            info={words.t('beta.leave')}
            disabled={isOff}
            checked={updates.beta === true}
            onChange={(beta) => void setBeta(beta)}
          />
        </SettingsSection>
      </SettingsStack>
    </SettingsPageHeader>
  );
}
