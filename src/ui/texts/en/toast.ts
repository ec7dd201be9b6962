import type { toastLane as laneTwin, toast as toastTwin } from '../id/toast';

export const toast: typeof toastTwin = {
  error: 'Something went wrong',
  settingsFailed: 'Couldn’t save settings',
  serviceFailed: 'Couldn’t save service changes',
  actionFailed: 'Action failed: {detail}',
  reorderFailed: 'Couldn’t save the service order',
  activateFailed: 'Couldn’t open the service',
  hubRevoked: 'This computer was removed from your Halvana account.',
  hubReplaced: 'Halvana in another window or on another computer took over the AI connection.',
  copyFailed: 'Couldn’t copy to the clipboard',
  dndOn: 'Do Not Disturb is on',
  dndOff: 'Do Not Disturb is off',
  aiPaused: 'AI control paused',
  aiResumed: 'AI control resumed',
  view: 'View',
};

export const toastLane: typeof laneTwin = {
  dismiss: 'Dismiss notification',
  copy: 'Copy',
  copied: 'Copied',
  more: { one: '{count} more notification', other: '{count} more notifications' },
};
