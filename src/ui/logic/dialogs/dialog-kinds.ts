// The main window's large dialogs, in the order in which they are fetched and drawn.
export const DIALOG_KINDS = [
  'palette',
  'addService',
  'serviceSettings',
  'settings',
  'activity',
  'tasks',
  'downloads',
  'shortcuts',
  'workspaceEditor',
  'remove',
  'workspaceRemove',
] as const;
export type DialogKind = (typeof DIALOG_KINDS)[number];
