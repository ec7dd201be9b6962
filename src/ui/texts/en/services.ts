import type {
  addService as addTwin,
  serviceSettings as settingsTwin,
  workspaces as workspacesTwin,
} from '../id/services';

export const addService: typeof addTwin = {
  failed: 'Couldn’t add the service',
  customName: 'Custom service',
};

export const serviceSettings: typeof settingsTwin = {
  removed: '{name} removed',
};

export const workspaces: typeof workspacesTwin = {
  failed: 'Couldn’t update the workspace',
  mutedToast: 'Notifications muted for “{name}”',
  unmutedToast: 'Notifications back on for “{name}”',
  moved: '{service} moved to {workspace}',
  movedOut: '{service} removed from its workspace',
  editor: {
    failed: 'Couldn’t save the workspace',
  },
  removeDialog: {
    removed: 'Workspace “{name}” deleted',
  },
};
