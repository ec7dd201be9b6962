import type { downloads as twin } from '../id/downloads';

export const downloads: typeof twin = {
  open: 'Open',
  openFailed: 'Couldn’t open the file',
  completedToast: '{name} finished downloading',
  failedToast: 'Download of {name} failed',
};
