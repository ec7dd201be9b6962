// While somebody records a shortcut, the application's own keys do nothing: the recorder only hears that they are taken.
import type { ShortcutCommand } from '../../../shared/bridge/keyboard-commands';

export type ShortcutRecordingDeps = {
  tellRecorder: (command: ShortcutCommand) => void;
  /** Who has left a recorder open and is in another program, or behind a lock, means the key as ever. */
  isPageInUse: () => boolean;
};
export type ShortcutRecording = ReturnType<typeof createShortcutRecording>;

export function createShortcutRecording({ tellRecorder, isPageInUse }: ShortcutRecordingDeps) {
  let isRunning = false;

  return Object.freeze({
    note(isRecording: boolean) {
      isRunning = isRecording;
    },
    /** Answers whether the key press was for the recorder; then nothing else is to happen. */
    take(command: ShortcutCommand): boolean {
      if (!isRunning || !isPageInUse()) return false;
      tellRecorder(command);
      return true;
    },
  });
}
