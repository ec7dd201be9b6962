// The account's page of the settings: its profile, or the invitation to sign in.
import { RefreshCw, UserRound, WifiOff } from 'lucide-react';
import type { AccountState } from '../../../../../shared/online/account-state';
import { Button } from '../../../../kit/controls/button';
import { Callout } from '../../../../kit/controls/callout';
import { useRunning } from '../../../../kit/controls/use-running';
import { SettingsPageHeader } from '../../../../kit/settings-pages/settings-page-header';
import { SettingsSubTabs } from '../../../../kit/settings-pages/settings-sub-tabs';
import { useAccountStatus } from '../../../../state/live-resources/account-status';
import { useNow } from '../../../../texts/clocks';
import { formatRelative } from '../../../../texts/time-format';
import { useAccountTranslator } from '../../../../texts/ui-translator';
import { refreshAccount, startAccountLogin } from '../account-actions';
import { CheckingAccount } from '../checking-account';
import { ProfileTab } from './profile-tab';
import { WebControlTab } from './web-control-tab';

/**
 * Chooses the contents of the settings page from the account status: a waiting line without a
 * status, otherwise two tabs. The profile tab holds the account or the invitation to sign in,
 * while the web tab is given the status in either case. The age of the data stands in the header
 * only with a signed-in account. Sign-in and refresh are sent off from here, and their results
 * arrive through the status.
 */
export function AccountPage() {
  const status = useAccountStatus();
  // The phase is checked as well as the account, so an account that is still present in another
  // phase is not shown as signed in.
  const account = status?.phase === 'signed_in' ? status.account : null;
  return (
    <SettingsPageHeader
      section="account"
      description="account.settings.description"
      action={status && account && <Freshness status={status} />}
    >
      {status ? (
        <SettingsSubTabs
          section="account"
          panels={{
            profile: account ? <ProfileTab status={status} account={account} /> : <SignedOut status={status} />,
            web: <WebControlTab status={status} />,
          }}
        />
      ) : (
        <CheckingAccount />
      )}
    </SettingsPageHeader>
  );
}

/**
 * Disabled during signing_in, so that a click cannot start a second sign-in beside the one that
 * runs.
 */
function SignedOut({ status }: { status: AccountState }) {
  const { t } = useAccountTranslator();
  return (
    <Callout
      tone="neutral"
      icon={<UserRound aria-hidden />}
      title={t('settings.signedOut')}
      action={
        <Button variant="primary" disabled={status.phase === 'signing_in'} onClick={() => void startAccountLogin()}>
          {t('gate.signIn')}
        </Button>
      }
    >
      {t('settings.signedOutBody')}
    </Callout>
  );
}

/** How old the shown data is, and the button that fetches it again. */
function Freshness({ status: { offline, lastSyncedAt } }: { status: AccountState }) {
  const { t, lang } = useAccountTranslator();
  // Covers the button's own request only; it turns the icon, changes the label and blocks another
  // click until refreshAccount has settled.
  const [running, run] = useRunning<'refresh'>();
  // The clock is passed in so that the text ages while the page stays open. An empty result means
  // there is no sync to speak of, and the text for never synced takes its place.
  const time = formatRelative(lastSyncedAt, useNow(), lang, t('settings.justNow'));
  // Offline takes the place of the age, but the button stays usable, so the user can try again.
  return (
    <div className="flex items-center gap-3 text-caption text-muted">
      {offline ? (
        <span className="flex items-center gap-1.5 text-warning">
          <WifiOff aria-hidden className="size-3.5" />
          {t('settings.offline')}
        </span>
      ) : (
        <span>{time ? t('settings.lastSynced', { time }) : t('settings.neverSynced')}</span>
      )}
      <Button size="sm" disabled={running !== null} onClick={() => void run('refresh', refreshAccount)}>
        <RefreshCw aria-hidden className={running ? 'keep-motion animate-spin' : undefined} />
        {t(running ? 'settings.refreshing' : 'settings.refresh')}
      </Button>
    </div>
  );
}
