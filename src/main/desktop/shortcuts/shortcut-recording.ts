// While somebody records a shortcut, the application's own keys do nothing: the recorder only hears that they are taken.
import type { ShortcutCommand } from '../../../shared/bridge/ui-messages';

export type ShortcutRecordingDeps = {
  tellRecorder: (command: ShortcutCommand) => void;
  /** Behind a lock or the privacy screen nobody records anything, whatever the page has said last. */
  isPageHidden: () => boolean;
};
export type ShortcutRecording = ReturnType<typeof createShortcutRecording>;

export function createShortcutRecording({ tellRecorder, isPageHidden }: ShortcutRecordingDeps) {
  let isRunning = false;

  return Object.freeze({
    note(isRecording: boolean) {
      isRunning = isRecording;
    },
    /** Answers whether the key press was for the recorder; then nothing else is to happen. */
    take(command: ShortcutCommand): boolean {
      if (!isRunning || isPageHidden()) return false;
      tellRecorder(command);
      return true;
    },
  });
}
