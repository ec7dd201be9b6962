// While somebody records a shortcut, all keys belong to the recorder.
export const setRecordingShortcut = (isRecording: boolean) => {
  if (isRecording) document.documentElement.dataset['recordingShortcut'] = '1';
  else delete document.documentElement.dataset['recordingShortcut'];
};

export const isRecordingShortcut = () =>
  typeof document !== 'undefined' && document.documentElement.dataset['recordingShortcut'] === '1';
