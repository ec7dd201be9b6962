// Whether there is a secret, with the buttons that set, change and remove it.
import { Lock, ShieldCheck, ShieldOff } from 'lucide-react';
import type { LockStatus } from '../../../../../shared/privacy/lock-status';
import { Button } from '../../../../kit/controls/button';
import { Callout } from '../../../../kit/controls/callout';
import { cn } from '../../../../kit/controls/class-names';
import { InfoTip } from '../../../../kit/controls/info-tip';
import { KeysTemplate } from '../../../../kit/controls/keys-template';
import { Spinner } from '../../../../kit/controls/spinner';
import { useRunning } from '../../../../kit/controls/use-running';
import { StatusBadge } from '../../../../kit/icons/status-badge';
import { SettingAnchor } from '../../../../kit/settings-widgets/setting-row';
import { SettingsSection } from '../../../../kit/settings-widgets/settings-section';
import { lockNow } from '../../../../logic/actions/lock';
import { shortcutKeys } from '../../../../logic/keyboard/key-labels';
import { useAppStore } from '../../../../state/store/app-store';
import { useTranslator } from '../../../../texts/ui-translator';
import type { LockDialogMode } from './app-lock-dialog';

export type LockStatusCardProps = { status: LockStatus; openDialog: (mode: LockDialogMode) => void };

function Summary({ configured, method }: Pick<LockStatus, 'configured' | 'method'>) {
  const { t } = useTranslator();
  const platform = useAppStore((state) => state.appInfo.platform);
  const word = method === 'password' ? 'Password' : 'Pin';
  const Icon = configured ? ShieldCheck : ShieldOff;
  const title = t('lock.settings.card.pinTitle');
  const tip = configured
    ? t('privacy.lock.statusOnBody', { method: t(`privacy.lock.method${word}Word`) })
    : t('privacy.lock.intro');
  return (
    <div className="flex items-start gap-3">
      <span
        className={cn(
          'grid size-10 shrink-0 place-items-center rounded-lg',
          configured ? 'bg-success-soft text-success' : 'bg-hover text-muted',
        )}
      >
        <Icon aria-hidden className="size-5" />
      </span>
      <div className="min-w-0 space-y-1 text-caption text-muted">
        <div className="flex items-center gap-2">
          <span className="font-semibold text-body text-foreground">{title}</span>
          <StatusBadge tone={configured ? 'success' : 'neutral'}>
            {t(`privacy.lock.status${configured ? word : 'Off'}`)}
          </StatusBadge>
          <InfoTip label={title} content={tip} />
        </div>
        <p>{t(configured ? 'lock.settings.card.pinSubtitle' : 'privacy.lock.statusOffBody')}</p>
        {configured && (
          <KeysTemplate
            template={t('privacy.lock.shortcutHint', { keys: '{keys}' })}
            keys={shortcutKeys('lock', platform)}
          />
        )}
      </div>
    </div>
  );
}

function Actions({ status: { configured, method }, openDialog }: LockStatusCardProps) {
  const { t } = useTranslator();
  const locksApp = useAppStore((state) => state.settings.lock.app);
  const [running, run] = useRunning<'lock'>();
  // The first button stays the same element: the dialog gives the focus back to it.
  const changeText = method === 'password' ? 'privacy.lock.changePassword' : 'privacy.lock.changePin';
  return (
    <div className="flex flex-wrap gap-2">
      <Button
        variant={configured ? 'secondary' : 'primary'}
        size="sm"
        onClick={() => openDialog(configured ? 'change' : 'setup')}
      >
        {t(configured ? changeText : 'privacy.lock.setUp')}
      </Button>
      {configured && (
        <>
          <Button size="sm" disabled={running !== null} onClick={() => void run('lock', lockNow)}>
            {running ? <Spinner /> : <Lock aria-hidden />}
            {t(locksApp ? 'privacy.lock.lockNow' : 'lock.now.services')}
          </Button>
          <Button variant="danger-soft" size="sm" className="ml-auto" onClick={() => openDialog('disable')}>
            {t('privacy.lock.disable')}
          </Button>
        </>
      )}
    </div>
  );
}

export function LockStatusCard({ status, openDialog }: LockStatusCardProps) {
  const { t } = useTranslator();
  const setUpAgain = (
    <Button size="sm" onClick={() => openDialog('setup')}>
      {t('privacy.lock.problemAction')}
    </Button>
  );
  return (
    <SettingsSection>
      <SettingAnchor id="privacy.lock">
        <div className="space-y-3.5 p-4">
          <Summary configured={status.configured} method={status.method} />
          {status.problem && (
            <Callout tone="danger" title={t('privacy.lock.problemTitle')} action={setUpAgain}>
              {t(
                status.problem === 'file_unreadable' ? 'privacy.lock.problemUnreadable' : 'privacy.lock.problemCorrupt',
              )}
            </Callout>
          )}
          <Actions status={status} openDialog={openDialog} />
        </div>
      </SettingAnchor>
    </SettingsSection>
  );
}
