// The switch that lets the web dashboard control this application, and why it may not work yet.
import { Check, EyeOff, Radio, UserRound } from 'lucide-react';
import { useState } from 'react';
import type { AccountState } from '../../../../../shared/online/account-state';
import { Callout } from '../../../../kit/controls/callout';
import { useRunning } from '../../../../kit/controls/use-running';
import { ConfirmDialog } from '../../../../kit/dialogs/confirm-dialog';
import { SettingAnchor, SwitchSetting } from '../../../../kit/settings-widgets/setting-row';
import { SettingsSection } from '../../../../kit/settings-widgets/settings-section';
import { useAppStore } from '../../../../state/store/app-store';
import { useAccountTranslator } from '../../../../texts/ui-translator';
import { setWebControl } from '../account-actions';

export function WebControlTab({ status }: { status: AccountState }) {
  const { t } = useAccountTranslator();
  const host = useAppStore((state) => state.appInfo.portalHost ?? '');
  const [running, run] = useRunning<'switch'>();
  const [isExplaining, setIsExplaining] = useState(false);
  const { enabled, initialized } = status.webControl;
  const send = (isOn: boolean) => run('switch', () => setWebControl(isOn));

  return (
    <SettingAnchor id="account.webControl">
      <div className="flex flex-col gap-3">
        <SettingsSection>
          <SwitchSetting
            anchor="account.webControl.toggle"
            label={t('webControl.toggle')}
            description={t(enabled ? 'webControl.toggleOn' : 'webControl.toggleOff')}
            info={t('webControl.toggleInfo', { host })}
            checked={enabled}
            disabled={running !== null || (status.phase !== 'signed_in' && !enabled)}
            onChange={(isOn) => (isOn && !initialized ? setIsExplaining(true) : void send(isOn))}
          >
            <p className="text-caption text-subtle">{t('webControl.perService')}</p>
          </SwitchSetting>
        </SettingsSection>
        <Obstacles status={status} />
      </div>
      <ConfirmDialog
        open={isExplaining}
        onOpenChange={setIsExplaining}
        tone="primary"
        size="md"
        title={t('webControl.explainTitle')}
        description={t('webControl.explainBody')}
        confirmLabel={t('webControl.explainConfirm')}
        onConfirm={async () => void (await send(true))}
      >
        <ul className="flex flex-col gap-2 rounded-lg border border-line px-3.5 py-3 text-body-sm text-muted">
          {(['local', 'revoke', 'privacy'] as const).map((point) => (
            <li key={point} className="flex gap-2.5">
              <Check aria-hidden className="mt-0.5 size-4 shrink-0 text-success" />
              {t(`webControl.explainPoints.${point}`)}
            </li>
          ))}
        </ul>
      </ConfirmDialog>
    </SettingAnchor>
  );
}

function Obstacles({ status: { phase, error, webControl } }: { status: AccountState }) {
  const { t } = useAccountTranslator();
  const mayPause = useAppStore(
    ({ settings: { privacyScreen } }) => privacyScreen.enabled && !privacyScreen.keepAiRunning,
  );
  const isSignedIn = phase === 'signed_in';
  const isMemoryOnly = isSignedIn && error?.code === 'secure_storage';
  const isWanted = isSignedIn && webControl.enabled;
  const obstacles = [
    ['memorySession', 'warning', undefined, isMemoryOnly],
    ['needsAccount', 'neutral', UserRound, !isSignedIn],
    ['hubPending', 'neutral', Radio, isWanted && !isMemoryOnly && webControl.hubSupported === null],
    ['hubUnsupported', 'warning', Radio, isWanted && webControl.hubSupported === false],
    ['privacyNote', 'neutral', EyeOff, webControl.enabled && mayPause],
  ] as const;
  return obstacles.map(
    ([name, tone, Icon, applies]) =>
      applies && (
        <Callout key={name} tone={tone} icon={Icon && <Icon aria-hidden />}>
          {t(`webControl.${name}`)}
        </Callout>
      ),
  );
}
