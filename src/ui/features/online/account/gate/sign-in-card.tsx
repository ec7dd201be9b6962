// The gate before a sign-in has a code: what went wrong last, and the ways to go on.
import { CircleAlert, HardDrive, ShieldCheck, UserX, WifiOff } from 'lucide-react';
import { Button } from '../../../../kit/controls/button';
import { Callout } from '../../../../kit/controls/callout';
import { Spinner } from '../../../../kit/controls/spinner';
import { useRunning } from '../../../../kit/controls/use-running';
import { quitApp } from '../../../../logic/actions/core-requests';
import { useAppStore } from '../../../../state/store/app-store';
import { useAccountTranslator } from '../../../../texts/ui-translator';
import { openAccountPortal, refreshAccount, startAccountLogin } from '../account-actions';
import { KeyringHelp } from '../keyring-help';
import { ClearLocalData } from './clear-local-data';
import {
  decideErrorTone,
  decideSignInLabel,
  type GateErrorCode,
  isSignInGoneError,
  parseGateError,
} from './gate-errors';

/**
 * Shows the last error, if it is a known one, and the actions that fit it. The raw code is parsed
 * once, and the result decides the error card, the label of the main button, the keyring help, the
 * removal of local data and the reassurances. Sign-in and recheck share one running mark, so that
 * while either is pending both are disabled, as is the removal of local data. The outcome of a
 * sign-in is not read here; it comes back as a new account state.
 */
export function SignInCard({ errorCode }: { errorCode: string | undefined }) {
  const { t } = useAccountTranslator();
  const [running, run] = useRunning<'login' | 'recheck'>();
  // An unknown or absent code becomes null, and the card then looks like a first sign-in.
  const error = parseGateError(errorCode);
  const lacksKeyring = error === 'secure_storage';
  const isBusy = running !== null;

  // A missing keyring needs its own label, because decideSignInLabel would give gate.retry, which
  // the recheck button below already carries. Other examples: expired gives gate.startAgain,
  // server gives gate.retry, and account_deleted gives gate.signIn.
  const signInLabel = lacksKeyring ? 'gate.memory.continue' : decideSignInLabel(error);
  return (
    <>
      {error && <ErrorCard code={error} />}
      <Button variant="primary" size="lg" disabled={isBusy} onClick={() => void run('login', startAccountLogin)}>
        {running === 'login' && <Spinner />}
        {t(running === 'login' ? 'gate.signingIn' : signInLabel)}
      </Button>
      {lacksKeyring && (
        <>
          <p className="-mt-2 text-center text-caption text-muted">{t('gate.memory.hint')}</p>
          <Button size="lg" disabled={isBusy} onClick={() => void run('recheck', refreshAccount)}>
            {running === 'recheck' && <Spinner />}
            {t('gate.retry')}
          </Button>
          <KeyringHelp />
        </>
      )}
      {isSignInGoneError(error) && <ClearLocalData disabled={isBusy} />}
      <p className="text-center text-body-sm text-muted">
        {t('gate.noAccount')}{' '}
        <Button variant="link" onClick={() => void openAccountPortal('signup')}>
          {t('gate.signUp')}
        </Button>
      </p>
      <Reassurances isAccountGone={error === 'account_deleted'} />
      <Button variant="ghost" size="sm" className="self-center" onClick={() => void quitApp()}>
        {t('gate.quit')}
      </Button>
    </>
  );
}

/**
 * The code is part of the translation keys, so each entry of GATE_ERROR_CODES needs a title and a
 * body among the texts.
 */
function ErrorCard({ code }: { code: GateErrorCode }) {
  const { t } = useAccountTranslator();
  const server = useAppStore((state) => state.appInfo.accountHost ?? '');
  // True only for the offline error and a host written as the loopback IP with a port; the name
  // localhost does not match. An absent host becomes an empty string, which does not match either,
  // and the ordinary text is used.
  const isOwnServer = code === 'offline' && server.startsWith('127.0.0.1:');
  const Icon = code === 'offline' ? WifiOff : code === 'account_deleted' ? UserX : CircleAlert;
  return (
    <Callout live tone={decideErrorTone(code)} icon={<Icon aria-hidden />} title={t(`gate.errors.${code}.title`)}>
      {t(isOwnServer ? 'gate.errors.offline.bodyOwnServer' : `gate.errors.${code}.body`, { server })}
    </Callout>
  );
}

/**
 * The promise about local data needs something to refer to, so it is left out when there are no
 * services. It is also left out for a deleted account, where the card offers to remove that data.
 */
function Reassurances({ isAccountGone }: { isAccountGone: boolean }) {
  const { t } = useAccountTranslator();
  const hasServices = useAppStore((state) => state.services.length > 0);
  return (
    <ul className="flex flex-col gap-2 rounded-lg border border-line bg-surface px-3.5 py-3 text-caption text-muted *:flex *:gap-2.5 [&_svg]:mt-px [&_svg]:size-4 [&_svg]:shrink-0 [&_svg]:text-success">
      <li>
        <ShieldCheck aria-hidden />
        {t('gate.secure')}
      </li>
      {hasServices && !isAccountGone && (
        <li>
          <HardDrive aria-hidden />
          {t('gate.dataSafe')}
        </li>
      )}
    </ul>
  );
}
