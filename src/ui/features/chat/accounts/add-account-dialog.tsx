// Adds a chat account, or signs in again to one, with a code that is confirmed in the browser.
import { useEffect, useId } from 'react';
import { Button } from '../../../kit/controls/button';
import { Callout } from '../../../kit/controls/callout';
import { Spinner } from '../../../kit/controls/spinner';
import { selectHvChatAccounts, useHvChatShellStore } from '../../../state/chat/hv-chat-shell-store';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { accountDisplayText } from '../pieces/account-marks';
import { ChatDialog, TAKES_ENTER } from '../pieces/chat-dialog';
import { LabelInText } from '../pieces/checked-name';
import { Hint } from '../pieces/form-rows';
import { LabelRiskNotice } from '../pieces/label-risk-notice';
import { useSecurityHint } from '../pieces/use-security-page';
import { announceHvChat } from '../signals/announcer';
import { AccountErrorLine } from './account-error-line';
import { addAnnouncement, resolveAddView } from './add-flow';
import { DeviceCodePanel } from './device-code-panel';
import { useAddFlow } from './use-add-flow';

const Waiting = ({ text }: { text: string }) => (
  <p className="flex items-center gap-2.5 py-4 text-body-sm text-muted">
    <Spinner />
    {text}
  </p>
);

export function AddAccountDialog({ relogin }: { relogin: string | null }) {
  const translator = useHvChatTranslator();
  const { t } = translator;
  const hintId = useId();
  const { facts, target, isBusy, start, cancel } = useAddFlow(relogin);
  const max = useHvChatShellStore((state) => state.accounts?.max ?? 1);
  const primaryEmail = useHvChatShellStore(
    (state) => selectHvChatAccounts(state).find(({ role }) => role === 'primary')?.emailHint ?? null,
  );
  const security = useSecurityHint({ slot: relogin });
  const shown = resolveAddView(translator, facts, { max, label: target?.label ?? null });
  const { view, login, canRetry } = shown;
  const mustOpenSecurity = view === 'failed' && relogin !== null && shown.hasOtherLogin;
  const hasHint = view === 'intro' || view === 'code' || (view === 'failed' && (canRetry || mustOpenSecurity));

  const announcement = addAnnouncement(translator, shown);
  useEffect(() => announceHvChat(announcement), [announcement]);

  const actionKey = view === 'intro' ? 'accounts.continue' : view === 'code' ? 'accounts.reopen' : 'accounts.retry';
  const hasAction = view === 'intro' || view === 'code' || (view === 'failed' && canRetry);

  return (
    <ChatDialog
      onClose={cancel}
      title={
        target ? (
          <LabelInText text={(label) => t('accounts.reloginTitle', { label })} label={target.label} />
        ) : (
          t('accounts.add')
        )
      }
      description={view === 'code' ? t('accounts.codeBody') : undefined}
      footer={
        <>
          <Button onClick={cancel}>{t(view === 'failed' ? 'common.close' : 'common.cancel')}</Button>
          {hasAction && (
            <Button
              variant="primary"
              disabled={isBusy}
              aria-describedby={hasHint ? hintId : undefined}
              onClick={() => void start()}
              {...TAKES_ENTER}
            >
              {t(actionKey)}
            </Button>
          )}
        </>
      }
    >
      {view === 'intro' && (
        <p className="text-body-sm text-muted">{t(relogin === null ? 'accounts.addIntro' : 'accounts.reloginIntro')}</p>
      )}
      {view === 'starting' && <Waiting text={t('accounts.starting')} />}
      {view === 'code' && login && <DeviceCodePanel login={login} isOffline={shown.isOffline} />}
      {view === 'completing' && <Waiting text={t('accounts.completing')} />}
      {view === 'failed' && <AccountErrorLine text={shown.error} announce={false} />}
      {target && <LabelRiskNotice name={target.label} kind="account" />}
      {hasHint && target && (
        <Hint id={hintId}>
          <LabelInText
            text={(account) => t('accounts.signInAs', { account })}
            label={accountDisplayText(target, true)}
          />
        </Hint>
      )}
      {hasHint && relogin === null && primaryEmail && (
        <div id={hintId} role="note">
          <Callout tone="warning">{t('accounts.notPrimary', { email: primaryEmail })}</Callout>
        </div>
      )}
      {mustOpenSecurity && (
        <>
          <Button className="self-start" disabled={security.busy} onClick={() => void security.open()}>
            {t('accounts.openSecurity')}
          </Button>
          {security.note}
        </>
      )}
    </ChatDialog>
  );
}
