import type { workspaces as twin } from '../id/workspaces';

export const workspaces: typeof twin = {
  all: 'All services',
  rail: 'Workspaces',
  add: 'New workspace',
  addHint: 'Group services, e.g. “Work” and “Personal”',
  manage: 'Manage workspaces…',
  edit: 'Edit workspace…',
  mute: 'Mute notifications',
  unmute: 'Unmute notifications',
  remove: 'Delete workspace…',
  muted: 'Notifications muted',
  mutedToast: 'Notifications muted for “{name}”',
  unmutedToast: 'Notifications back on for “{name}”',
  services: { one: '{count} service', other: '{count} services' },
  unread: { one: '{count} unread', other: '{count} unread' },
  problems: { one: '{count} with problems', other: '{count} with problems' },
  failed: 'Couldn’t update the workspace',
  moveTo: 'Move to workspace',
  moveToNone: 'No workspace',
  moveToNew: 'New workspace…',
  moved: '{service} moved to {workspace}',
  movedOut: '{service} removed from its workspace',
  dropOn: 'Drop to move to {name}',
  editor: {
    failed: 'Couldn’t save the workspace',
  },
  removeDialog: {
    removed: 'Workspace “{name}” deleted',
  },
};
