import type { addService as addTwin, serviceSettings as settingsTwin } from '../id/services';

export const addService: typeof addTwin = {
  failed: 'Couldn’t add the service',
  customName: 'Custom service',
};

export const serviceSettings: typeof settingsTwin = {
  removed: '{name} removed',
};
