// Shows the shortcut that works everywhere, and records another one.
import { useEffect, useState } from 'react';
import { DEFAULT_SETTINGS } from '../../../../shared/app/default-settings';
import { ShortcutButtons } from '../../../kit/settings-widgets/shortcut-buttons';
import { recordKeys } from '../../../logic/keyboard/recording-shortcut';
import { useAppStore } from '../../../state/store/app-store';
import { useTranslator } from '../../../texts/ui-translator';
import { recordShortcut, type ShortcutProblem, shortcutKeyLabels } from './recorded-shortcut';

/**
 * Serves both as the value that a reset writes and as the test for whether a reset is offered at
 * all.
 */
const DEFAULT = DEFAULT_SETTINGS.globalShortcut.accelerator;

export type ShortcutRecorderProps = { labelledBy: string; value: string; onChange: (accelerator: string) => void };

/**
 * The shortcut itself belongs to the parent: value comes in, onChange reports a new one, and local
 * state covers only the recording and the last problem.
 */
export function ShortcutRecorder({ labelledBy, value, onChange }: ShortcutRecorderProps) {
  const { t } = useTranslator();
  const platform = useAppStore((state) => state.appInfo.platform);
  const [isRecording, setIsRecording] = useState(false);
  const [problem, setProblem] = useState<ShortcutProblem | null>(null);

  // Listens for keys only while recording. What recordKeys returns is handed to React as the
  // cleanup, so listening ends when recording stops, a dependency changes or the component
  // unmounts. All values used inside are dependencies; without value, for example, a cancel could
  // compare against an outdated shortcut.
  useEffect(() => {
    if (!isRecording) return;
    return recordKeys((event) => {
      // Escape cancels unless Ctrl, Meta or Alt is held; with Shift it still cancels.
      const isCancel = event.code === 'Escape' && !event.ctrlKey && !event.metaKey && !event.altKey;
      // A cancel is treated as recording the current value, so it takes the normal way out below
      // and clears any problem.
      const recorded = isCancel ? { accelerator: value } : recordShortcut(event, platform);
      // Nothing to record yet, so recording goes on.
      if (!recorded) return;
      // A refused press shows its reason and leaves recording on, so the next press is another
      // try.
      if ('problem' in recorded) return setProblem(recorded.problem);
      setProblem(null);
      setIsRecording(false);
      // Skips the callback for an unchanged shortcut, which is also what keeps a cancel from
      // saving anything.
      if (recorded.accelerator !== value) onChange(recorded.accelerator);
    });
  }, [isRecording, platform, value, onChange]);

  // Only the missing-modifier message differs by platform; the unsupported-key message is the same
  // everywhere.
  const needsModifier = platform === 'darwin' ? 'shortcutNeedsModifierMac' : 'shortcutNeedsModifier';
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
        isRecording={isRecording}
        onToggle={() => {
          // Clears the message of an earlier attempt, both when starting and when stopping.
          setProblem(null);
          setIsRecording(!isRecording);
        }}
        onLeave={() => setIsRecording(false)}
        onReset={value === DEFAULT ? undefined : () => onChange(DEFAULT)}
      />
      {problem && (
        <p role="alert" className="mt-2 text-caption text-danger">
          {t(`settings.general.${problem === 'needsModifier' ? needsModifier : 'shortcutUnsupported'}`)}
        </p>
      )}
    </>
  );
}
