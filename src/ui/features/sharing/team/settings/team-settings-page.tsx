// The owner's side of team access on this computer: its switch, and the members with their PINs for live view.
import { Button } from '../../../../kit/controls/button';
import { Callout } from '../../../../kit/controls/callout';
import { Spinner } from '../../../../kit/controls/spinner';
import { useRunning } from '../../../../kit/controls/use-running';
import { SettingsPageHeader, SettingsStack } from '../../../../kit/settings-pages/settings-page-header';
import { SwitchSetting } from '../../../../kit/settings-widgets/setting-row';
import { SettingsSection } from '../../../../kit/settings-widgets/settings-section';
import { toast } from '../../../../logic/toasts/toast-queue';
import { setTeamEnabled, teamStatusResource } from '../../../../state/live-resources/team-status';
import type { TeamStatus } from '../../../../state/live-resources/team-status-record';
import { useTranslator } from '../../../../texts/ui-translator';
import { useTeamTranslator } from '../team-translator';
import { MembersSection } from './members-section';

/**
 * The header stands outside Body, so the title and description stay in place while the status
 * loads, fails or turns out to be unavailable.
 */
export const TeamSettingsPage = () => (
  <SettingsPageHeader section="team" description="team.settings.description">
    <Body />
  </SettingsPageHeader>
);

/**
 * The checks go from the least known to the most: no data, then not available, then not signed in.
 * Only after all of them are the switch and the members drawn from data.pc.
 */
function Body() {
  const { t } = useTeamTranslator();
  // The word for retrying comes from the general texts, so it needs the general translator beside
  // the team's own.
  const retryLabel = useTranslator().t('common.retry');
  const { data, status } = teamStatusResource.use((state) => state);
  // An error takes over the page only while there is no data. If a later refresh fails and the
  // resource still holds data, the page goes on showing that.
  if (!data && status === 'error') {
    const retry = (
      <Button size="sm" onClick={() => void teamStatusResource.refresh()}>
        {retryLabel}
      </Button>
    );
    return <Callout tone="danger" live title={t('settings.loadFailed')} action={retry} />;
  }
  // Without data, each status other than 'error' counts as loading.
  if (!data) {
    return (
      <p role="status" className="flex items-center gap-2 text-body-sm text-muted">
        <Spinner />
        {t('settings.loading')}
      </p>
    );
  }
  // This comes before the sign-in check, so where both fail the reader sees that the feature is
  // unavailable, not a request to sign in.
  if (!data.available) return <Callout tone="neutral">{t('settings.unavailable')}</Callout>;
  if (!data.signedIn) return <Callout tone="neutral">{t('settings.signedOut')}</Callout>;
  return (
    <SettingsStack>
      <Notices {...data.pc} />
      <AccessSwitch isOn={data.pc.enabled} />
      <MembersSection members={data.pc.members} />
    </SettingsStack>
  );
}

/**
 * Null and false differ for hubSupported: null says the hub is offline, false that it lacks
 * support. The two notices are independent, so a null hub with the server switched off shows both.
 * With nothing to say it returns null, which spares the stack an empty wrapper.
 */
function Notices({ hubSupported, serverEnabled }: TeamStatus['pc']) {
  const { t } = useTeamTranslator();
  if (hubSupported && serverEnabled) return null;
  return (
    <div className="flex flex-col gap-2">
      {!hubSupported && (
        <Callout tone="neutral">{t(hubSupported === null ? 'settings.hubOffline' : 'settings.hubUnsupported')}</Callout>
      )}
      {!serverEnabled && <Callout tone="info">{t('settings.serverOff')}</Callout>}
    </div>
  );
}

/**
 * The switch has no state of its own. It shows the enabled flag of the shared status, so after a
 * failed change it still stands where that status has it.
 */
function AccessSwitch({ isOn }: { isOn: boolean }) {
  const { t } = useTeamTranslator();
  // Null while idle. While a change runs, the switch is disabled, so a second one cannot be
  // started from it.
  const [running, run] = useRunning<'switch'>();

  // The argument is the wanted position, not the present one, so it also picks the toast: true
  // says that access is on, false that it is off.
  async function turn(next: boolean) {
    const result = await run('switch', () => setTeamEnabled(next));
    if (result.ok) toast.success(t(next ? 'settings.switchOn' : 'settings.switchOff'));
    else toast.error(t('settings.switchFailed'), undefined, { description: result.detail });
  }

  return (
    <SettingsSection>
      <SwitchSetting
        anchor="team.enabled"
        label={t('settings.switchLabel')}
        description={t('settings.switchBody')}
        info={t('settings.switchInfo')}
        checked={isOn}
        disabled={running !== null}
        onChange={(next) => void turn(next)}
      />
    </SettingsSection>
  );
}
