// Stands between the user and every service until the account is signed in. The core's state chooses its face.
import { Globe, KeyRound, Languages } from 'lucide-react';
import { SegmentedControl } from '../../../../kit/controls/segmented-control';
import { updateSettings } from '../../../../logic/actions/settings';
import { useAccountStatus } from '../../../../state/live-resources/account-status';
import { useAccountTranslator } from '../../../../texts/ui-translator';
import { EntryScreen } from '../../entry-screen';
import { CheckingAccount } from '../checking-account';
import { DeviceCodePanel } from './device-code-panel';
import { SignInCard } from './sign-in-card';

/**
 * Picks one of three faces from the account status: a waiting line while there is no status, the
 * sign-in card while no code is at hand, and the code panel once a sign-in carries its login. The
 * conditions exclude each other, so one face shows at a time. Each push of the core's state goes
 * through the same choice, and the gate keeps no state of its own.
 */
export function AccountGate() {
  const { t } = useAccountTranslator();
  const status = useAccountStatus();
  // A login counts in the signing_in phase alone. If that phase has no login yet, the card stays.
  const login = status?.phase === 'signing_in' ? status.login : null;
  // Without a status this is no object, and spreading it below adds no title or body. The URI must
  // be absolute, because new URL throws on anything else; the text names its host without the
  // path.
  const heading = login
    ? { title: t('gate.codeTitle'), body: t('gate.codeBody', { host: new URL(login.verificationUri).host }) }
    : status && { title: t('gate.title'), body: t('gate.subtitle') };
  return (
    <EntryScreen testId="account-gate" Icon={login ? Globe : KeyRound} corner={<LanguageToggle />} {...heading}>
      {!status && <CheckingAccount className="justify-center" />}
      {status && !login && <SignInCard errorCode={status.error?.code} />}
      {status && login && <DeviceCodePanel login={login} isOffline={status.offline} />}
    </EntryScreen>
  );
}

/**
 * Keeps no choice of its own: the value comes from the translator, so the switch moves once the
 * saved setting has come back through it.
 */
function LanguageToggle() {
  const { t, lang } = useAccountTranslator();
  return (
    <div className="flex items-center gap-2">
      <Languages aria-hidden className="size-4 text-subtle" />
      <SegmentedControl
        size="sm"
        label={t('gate.language')}
        value={lang}
        onChange={(language) => void updateSettings({ language })}
        options={[
          { value: 'id', label: 'Indonesia' },
          { value: 'en', label: 'English' },
        ]}
      />
    </div>
  );
}
