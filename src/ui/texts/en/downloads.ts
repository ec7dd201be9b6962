import type { downloads as twin } from '../id/downloads';

export const downloads: typeof twin = {
  title: 'Downloads',
  button: 'Downloads',
  buttonActive: { one: '{count} download in progress', other: '{count} downloads in progress' },
  empty: 'No downloads yet',
  emptyBody: 'Files you download from your services will show up here.',
  open: 'Open',
  showInFolder: 'Show in folder',
  cancel: 'Cancel',
  clear: 'Clear',
  clearHint: 'Remove finished items from the list. The files stay on disk.',
  progress: '{received} of {total}',
  from: 'from {host}',
  savedAt: 'Saved to {path}',
  executable: 'Program file: only open it if you trust where it came from.',
  cancelledNotVisible: 'Cancelled: the service wasn’t on screen',
  state: {
    progressing: 'Downloading',
    paused: 'Paused',
    completed: 'Done',
    cancelled: 'Canceled',
    interrupted: 'Failed',
  },
  openFailed: 'Couldn’t open the file',
  completedToast: '{name} finished downloading',
  failedToast: 'Download of {name} failed',
};
