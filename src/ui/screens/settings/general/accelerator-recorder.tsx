// Shows the shortcut that works everywhere, and records another one.
import { DEFAULT_SETTINGS } from '../../../../shared/app/default-settings';
import { ShortcutButtons } from '../../../kit/settings-widgets/shortcut-buttons';
import { useRecordedShortcut } from '../../../logic/keyboard/use-recorded-shortcut';
import { useTranslator } from '../../../texts/ui-translator';
import { acceleratorFromKeyEvent, type ShortcutProblem, shortcutKeyLabels } from './recorded-shortcut';

/** Why a combination was not taken. */
type Refusal = ShortcutProblem | 'taken';
const DEFAULT = DEFAULT_SETTINGS.globalShortcut.accelerator;

export type AcceleratorRecorderProps = { labelledBy: string; value: string; onChange: (accelerator: string) => void };

export function AcceleratorRecorder({ labelledBy, value, onChange }: AcceleratorRecorderProps) {
  const { t } = useTranslator();
  const recorder = useRecordedShortcut<Refusal>({
    value,
    onChange,
    check: acceleratorFromKeyEvent,
    command: 'toggle-window',
    taken: 'taken',
  });
  const { platform, problem } = recorder;
  const reasons = {
    needsModifier: platform === 'darwin' ? 'shortcutNeedsModifierMac' : 'shortcutNeedsModifier',
    unsupportedKey: 'shortcutUnsupported',
    taken: 'shortcutTaken',
  } as const;
  return (
    <>
      <ShortcutButtons
        labelledBy={labelledBy}
        keys={shortcutKeyLabels(value, platform)}
        texts={{
          change: t('settings.general.shortcutChange'),
          recording: t('settings.general.shortcutRecording'),
          recordingHint: t('settings.general.shortcutRecordingHint'),
          reset: t('settings.general.shortcutReset'),
        }}
        recorder={recorder}
        onReset={value === DEFAULT ? undefined : () => onChange(DEFAULT)}
      />
      {problem && (
        <p role="alert" className="mt-2 text-caption text-danger">
          {t(`settings.general.${reasons[problem]}`)}
        </p>
      )}
    </>
  );
}
