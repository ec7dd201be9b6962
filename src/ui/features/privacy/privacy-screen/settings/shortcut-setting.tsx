// Shows the privacy screen's key, and records another one.
import { DEFAULT_PRIVACY_SHORTCUT } from '../../../../../shared/app/settings';
import { SettingAnchor, SettingRow } from '../../../../kit/settings-widgets/setting-row';
import { ShortcutButtons } from '../../../../kit/settings-widgets/shortcut-buttons';
import { type CapturedAccelerator, captureAccelerator } from '../../../../logic/keyboard/capture-accelerator';
import { acceleratorSymbols } from '../../../../logic/keyboard/key-labels';
import { type RecordedShortcutOptions, useRecordedShortcut } from '../../../../logic/keyboard/use-recorded-shortcut';
import { usePrivacyScreenStore } from '../privacy-screen-store';
import { usePrivacyScreenTranslator } from '../privacy-screen-translator';

type Refusal = Extract<CapturedAccelerator, { ok: false }>;
const TAKEN: Refusal = { ok: false, problem: 'app_conflict', detail: null };

const check: RecordedShortcutOptions<Refusal>['check'] = (press, platform) => {
  const captured = captureAccelerator(press, platform);
  return captured && !captured.ok ? { problem: captured } : captured;
};

export type ShortcutSettingProps = { value: string; disabled: boolean; onChange: (accelerator: string) => void };

export function ShortcutSetting({ value, disabled, onChange }: ShortcutSettingProps) {
  const { t } = usePrivacyScreenTranslator();
  const recorder = useRecordedShortcut({ value, onChange, check, command: 'privacy-screen', taken: TAKEN });
  const { platform, problem: refusal } = recorder;
  const isTaken = usePrivacyScreenStore(({ status }) => status?.shortcut.problem === 'conflict');
  const meta = platform === 'darwin' ? 'Cmd' : 'Super';
  const shown = refusal ?? (isTaken ? TAKEN : null);

  return (
    <SettingAnchor id="privacyScreen.shortcut">
      <SettingRow
        variant="stacked"
        label={t('settings.shortcutKeys')}
        description={t('settings.shortcutBody')}
        info={t('settings.shortcutInfo', { meta })}
        disabled={disabled}
        control={({ labelId }) => (
          <ShortcutButtons
            labelledBy={labelId}
            keys={acceleratorSymbols(value, platform)}
            texts={{
              change: t('settings.change'),
              recording: t('settings.record'),
              recordingHint: t('settings.recordHint'),
              reset: t('settings.reset'),
            }}
            disabled={disabled}
            recorder={recorder}
            onReset={value === DEFAULT_PRIVACY_SHORTCUT ? undefined : () => onChange(DEFAULT_PRIVACY_SHORTCUT)}
          />
        )}
      >
        {shown && (
          <p role="alert" className="text-caption text-danger">
            {t(`settings.problems.${shown.problem === 'app_conflict' ? 'conflict' : shown.problem}`, {
              meta,
              combo: shown.detail ?? '',
            })}
          </p>
        )}
      </SettingRow>
    </SettingAnchor>
  );
}
