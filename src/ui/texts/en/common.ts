import type { common as twin } from '../id/common';

export const common: typeof twin = {
  appName: 'Halvana',
  cancel: 'Cancel',
  close: 'Close',
  done: 'Done',
  back: 'Back',
  retry: 'Try again',
  remove: 'Remove',
  reset: 'Reset',
  copy: 'Copy',
  copied: 'Copied',
  loading: 'Loading…',
  escToClose: 'to close',
  next: 'Continue',
  save: 'Save',
  info: 'Info',
};
