// Shows the privacy screen's key, and records another one.
import { useEffect, useState } from 'react';
import { DEFAULT_PRIVACY_SHORTCUT } from '../../../../../shared/app/settings';
import { SettingAnchor, SettingRow } from '../../../../kit/settings-widgets/setting-row';
import { ShortcutButtons } from '../../../../kit/settings-widgets/shortcut-buttons';
import { type CapturedAccelerator, captureAccelerator } from '../../../../logic/keyboard/capture-accelerator';
import { acceleratorSymbols } from '../../../../logic/keyboard/key-labels';
import { recordKeys } from '../../../../logic/keyboard/recording-shortcut';
import { getBridge } from '../../../../state/bridge/bridge';
import { useAppStore } from '../../../../state/store/app-store';
import { usePrivacyScreenStore } from '../privacy-screen-store';
import { usePrivacyScreenTranslator } from '../privacy-screen-translator';

type Refusal = Extract<CapturedAccelerator, { ok: false }>;
const TAKEN: Refusal = { ok: false, problem: 'app_conflict', detail: null };

export type ShortcutSettingProps = { value: string; disabled: boolean; onChange: (accelerator: string) => void };

export function ShortcutSetting({ value, disabled, onChange }: ShortcutSettingProps) {
  const { t } = usePrivacyScreenTranslator();
  const platform = useAppStore((state) => state.appInfo.platform);
  const isTaken = usePrivacyScreenStore(({ status }) => status?.shortcut.problem === 'conflict');
  const [isRecording, setIsRecording] = useState(false);
  const [refusal, setRefusal] = useState<Refusal | null>(null);
  const meta = platform === 'darwin' ? 'Cmd' : 'Super';
  const shown = refusal ?? (isTaken ? TAKEN : null);

  useEffect(() => {
    if (!isRecording) return;
    const endRecording = recordKeys((event) => {
      const isCancel = event.code === 'Escape' && !event.ctrlKey && !event.altKey && !event.shiftKey && !event.metaKey;
      const captured = isCancel ? ({ ok: true, accelerator: value } as const) : captureAccelerator(event, platform);
      if (!captured) return;
      if (!captured.ok) return setRefusal(captured);
      setRefusal(null);
      setIsRecording(false);
      if (captured.accelerator !== value) onChange(captured.accelerator);
    });
    // The application's own keys never reach the page: the core tells of them instead.
    const endListening = getBridge().on('shortcut', () => setRefusal(TAKEN));
    return () => {
      endRecording();
      endListening();
    };
  }, [isRecording, platform, value, onChange]);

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
            isRecording={isRecording}
            onToggle={() => {
              setRefusal(null);
              setIsRecording(!isRecording);
            }}
            onLeave={() => setIsRecording(false)}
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
