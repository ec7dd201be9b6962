// Shows the shortcut that works everywhere, and records another one.
import { RotateCcw } from 'lucide-react';
import { useEffect, useState } from 'react';
import { DEFAULT_SETTINGS } from '../../../../shared/app/default-settings';
import { Button } from '../../../kit/controls/button';
import { KeyCaps } from '../../../kit/controls/key-caps';
import { acceleratorKeys } from '../../../logic/keyboard/key-labels';
import { setRecordingShortcut } from '../../../logic/keyboard/recording-shortcut';
import { useAppStore } from '../../../state/store/app-store';
import { useTranslator } from '../../../texts/ui-translator';
import { recordShortcut, type ShortcutProblem } from './recorded-shortcut';

const DEFAULT = DEFAULT_SETTINGS.globalShortcut.accelerator;

export type ShortcutRecorderProps = { labelledBy: string; value: string; onChange: (accelerator: string) => void };

export function ShortcutRecorder({ labelledBy, value, onChange }: ShortcutRecorderProps) {
  const { t } = useTranslator();
  const platform = useAppStore((state) => state.appInfo.platform);
  const [isRecording, setIsRecording] = useState(false);
  const [problem, setProblem] = useState<ShortcutProblem | null>(null);

  useEffect(() => {
    if (!isRecording) return;
    function onKeyDown(event: KeyboardEvent) {
      event.preventDefault();
      event.stopImmediatePropagation();
      const isCancel = event.code === 'Escape' && !event.ctrlKey && !event.metaKey && !event.altKey;
      const recorded = isCancel ? { accelerator: value } : recordShortcut(event, platform);
      if (!recorded) return;
      if ('problem' in recorded) return setProblem(recorded.problem);
      setProblem(null);
      setIsRecording(false);
      if (recorded.accelerator !== value) onChange(recorded.accelerator);
    }
    setRecordingShortcut(true);
    window.addEventListener('keydown', onKeyDown, true);
    return () => {
      setRecordingShortcut(false);
      window.removeEventListener('keydown', onKeyDown, true);
    };
  }, [isRecording, platform, value, onChange]);

  const needsModifier = platform === 'darwin' ? 'shortcutNeedsModifierMac' : 'shortcutNeedsModifier';
  return (
    <>
      <div className="flex flex-wrap items-center gap-2">
        <Button
          aria-labelledby={labelledBy}
          aria-pressed={isRecording}
          data-testid="shortcut-recorder"
          className="min-w-60 justify-between aria-pressed:border-ring aria-pressed:shadow-focus"
          onClick={() => {
            setProblem(null);
            setIsRecording(!isRecording);
          }}
          onBlur={() => setIsRecording(false)}
        >
          {isRecording ? t('settings.general.shortcutRecording') : <KeyCaps keys={acceleratorKeys(value, platform)} />}
          <span className="font-normal text-caption text-subtle">
            {t(isRecording ? 'settings.general.shortcutRecordingHint' : 'settings.general.shortcutChange')}
          </span>
        </Button>
        {value !== DEFAULT && !isRecording && (
          <Button variant="ghost" onClick={() => onChange(DEFAULT)}>
            <RotateCcw aria-hidden />
            {t('settings.general.shortcutReset')}
          </Button>
        )}
      </div>
      {problem && (
        <p role="alert" className="mt-2 text-caption text-danger">
          {t(`settings.general.${problem === 'needsModifier' ? needsModifier : 'shortcutUnsupported'}`)}
        </p>
      )}
    </>
  );
}
