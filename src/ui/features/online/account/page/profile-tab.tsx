// Who is signed in, what the server has to tell them, and the way out.
import { ShieldCheck } from 'lucide-react';
import type { AccountNotice, AccountState, AccountSummary } from '../../../../../shared/online/account-state';
import { Callout } from '../../../../kit/controls/callout';
import { cn } from '../../../../kit/controls/class-names';
import { InfoTip } from '../../../../kit/controls/info-tip';
import { TONE_BOX, TONE_TEXT } from '../../../../kit/controls/tone';
import { SettingsStack } from '../../../../kit/settings-pages/settings-page-header';
import { SettingsSection, SettingsSubsectionHead } from '../../../../kit/settings-widgets/settings-section';
import { useAccountTranslator } from '../../../../texts/ui-translator';
import { NOTICE_TONES } from '../account-notices';
import { KeyringHelp } from '../keyring-help';
import { OpenNoticeButton } from '../open-notice-button';
import { PortalButton } from '../portal-button';
import { profileInitials } from './profile-initials';
import { SignOutSection } from './sign-out-section';

/**
 * Stacks the parts of the profile from the status and the account it is given: a warning when the
 * session lacks secure storage, the profile card, the server's notices and the sign-out. The
 * warning and the notices take no room when there is nothing to tell. The parts do not talk to
 * each other; each draws what it is passed, and the sign-out section gets nothing from here.
 */
export const ProfileTab = ({ status, account }: { status: AccountState; account: AccountSummary }) => (
  <SettingsStack>
    {status.error?.code === 'secure_storage' && <MemorySessionNotice />}
    <AccountProfileCard account={account} />
    {status.notices.length > 0 && <AccountNotices notices={status.notices} />}
    <SignOutSection />
  </SettingsStack>
);

/**
 * The same secure_storage code that the gate shows as an error can accompany a signed-in account,
 * and here it is a warning beside a working session. The title also labels the info tip, so that
 * the icon has a name.
 */
function MemorySessionNotice() {
  const { t } = useAccountTranslator();
  const title = t('settings.memorySession.title');
  return (
    <div className="flex flex-col gap-2">
      <Callout tone="warning" title={title}>
        {t('settings.memorySession.body')}{' '}
        <InfoTip label={title} content={t('settings.memorySession.info')} className="align-middle" />
      </Callout>
      <KeyringHelp signedIn />
    </div>
  );
}

/**
 * Looked up by the account's status, so a new status needs an entry here. The two deletion states
 * share one text on purpose of display: the card does not tell them apart.
 */
const STATUS_TEXTS = {
  active: 'settings.statusActive',
  suspended: 'settings.statusSuspended',
  pending_deletion: 'settings.statusPending',
  deleted: 'settings.statusPending',
} as const;

function AccountProfileCard({ account: { name, email, status } }: { account: AccountSummary }) {
  const { t } = useAccountTranslator();
  // Everything but active is red, the pending deletion included.
  const tone = status === 'active' ? 'success' : 'danger';
  // The initials are hidden from screen readers, as the name follows right after. Long names and
  // addresses are cut instead of pushing the badge out, which is what min-w-0 on the column
  // allows.
  return (
    <SettingsSection>
      <div className="flex flex-wrap items-center gap-x-4 gap-y-3 p-4">
        <span
          aria-hidden
          className="flex size-12 shrink-0 items-center justify-center rounded-full bg-accent-fill font-semibold text-subtitle text-white"
        >
          {profileInitials(name)}
        </span>
        <div className="min-w-0 flex-1 basis-40">
          <div className="flex items-center gap-2">
            <h3 className="truncate font-semibold text-subtitle">{name}</h3>
            <span
              className={cn(
                'shrink-0 rounded-full border px-2 font-medium text-micro',
                TONE_BOX[tone],
                TONE_TEXT[tone],
              )}
            >
              {t(STATUS_TEXTS[status])}
            </span>
          </div>
          <p className="selectable truncate text-body-sm text-muted">{email}</p>
        </div>
        <PortalButton page="security" icon={ShieldCheck}>
          {t('settings.security')}
        </PortalButton>
      </div>
    </SettingsSection>
  );
}

/**
 * Lists every notice in the order of the status, including info ones and those dismissed from the
 * banner, so a dismissed notice can still be read here.
 */
function AccountNotices({ notices }: { notices: readonly AccountNotice[] }) {
  const { t, lang } = useAccountTranslator();
  // The place is part of the key because two notices may carry the same code: at places 0 and 1
  // their keys still differ. An update_app action gets no button here, while any other kind opens
  // its page of the portal.
  return (
    <section>
      <SettingsSubsectionHead title={t('settings.notices')} />
      <div className="flex flex-col gap-2">
        {notices.map(({ code, severity, title, body, action }, place) => (
          <Callout
            key={`${code} ${place}`}
            tone={NOTICE_TONES[severity]}
            title={title[lang]}
            action={action && action.kind !== 'update_app' && <OpenNoticeButton path={action.path} />}
          >
            {body[lang]}
          </Callout>
        ))}
      </div>
    </section>
  );
}
