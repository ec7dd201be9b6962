import type { downloads as twin } from '../id/downloads';

export const downloads: typeof twin = {
  button: 'Downloads',
  buttonActive: { one: '{count} download in progress', other: '{count} downloads in progress' },
  open: 'Open',
  openFailed: 'Couldn’t open the file',
  completedToast: '{name} finished downloading',
  failedToast: 'Download of {name} failed',
};
