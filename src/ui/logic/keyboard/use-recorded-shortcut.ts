// Records a shortcut: the next one that is pressed and can be used. Escape keeps the old one.
import { useEffect, useState } from 'react';
import type { Platform } from '../../../shared/app/app-info';
import { useAppStore } from '../../state/store/app-store';
import type { KeyPress } from './match-shortcut';
import { setRecordingShortcut } from './recording-shortcut';

export type RecordedShortcutOptions<Problem> = {
  value: string;
  onChange: (accelerator: string) => void;
  /** What the pressed keys come to; null while only modifiers are down. */
  check: (press: KeyPress, platform: Platform) => { accelerator: string } | { problem: Problem } | null;
};

/** Shift alone makes no shortcut of it. */
const isEscape = ({ code, ctrlKey, altKey, metaKey }: KeyboardEvent) =>
  code === 'Escape' && !ctrlKey && !altKey && !metaKey;

/** `check` must stay the same function. */
export function useRecordedShortcut<Problem>({ value, onChange, check }: RecordedShortcutOptions<Problem>) {
  const platform = useAppStore((state) => state.appInfo.platform);
  const [isRecording, setIsRecording] = useState(false);
  const [problem, setProblem] = useState<Problem | null>(null);

  useEffect(() => {
    if (!isRecording) return;
    /** Takes every key before anything else sees it. */
    function take(event: KeyboardEvent) {
      event.preventDefault();
      event.stopImmediatePropagation();
      const recorded = isEscape(event) ? { accelerator: value } : check(event, platform);
      if (!recorded) return;
      if ('problem' in recorded) return setProblem(recorded.problem);
      setProblem(null);
      setIsRecording(false);
      if (recorded.accelerator !== value) onChange(recorded.accelerator);
    }
    setRecordingShortcut(true);
    window.addEventListener('keydown', take, true);
    return () => {
      setRecordingShortcut(false);
      window.removeEventListener('keydown', take, true);
    };
  }, [isRecording, platform, value, onChange, check]);

  function toggle() {
    setProblem(null);
    setIsRecording(!isRecording);
  }
  return { platform, problem, setProblem, isRecording, toggle, stop: () => setIsRecording(false) };
}
