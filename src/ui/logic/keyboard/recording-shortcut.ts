// While somebody records a shortcut, all keys belong to the recorder.
export const setRecordingShortcut = (isRecording: boolean) => {
  if (isRecording) document.documentElement.dataset['recordingShortcut'] = '1';
  else delete document.documentElement.dataset['recordingShortcut'];
};

export const isRecordingShortcut = () =>
  typeof document !== 'undefined' && document.documentElement.dataset['recordingShortcut'] === '1';

/** Takes every key before anything else sees it, until the answer is called. */
export function recordKeys(onKey: (event: KeyboardEvent) => void) {
  function take(event: KeyboardEvent) {
    event.preventDefault();
    event.stopImmediatePropagation();
    onKey(event);
  }
  setRecordingShortcut(true);
  window.addEventListener('keydown', take, true);
  return () => {
    setRecordingShortcut(false);
    window.removeEventListener('keydown', take, true);
  };
}
