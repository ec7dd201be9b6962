import type { a11y as twin } from '../id/a11y';

export const a11y: typeof twin = {
  serviceItem: '{name}, {status}',
  closeDialog: 'Close dialog',
  notifications: 'Notifications',
  homeActive: 'Home (active)',
  progress: 'Progress {value}%',
};
