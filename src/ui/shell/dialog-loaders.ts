// Where the screens of the large dialogs come from: each is code of its own, loaded when it is first opened.
import type { ComponentType } from 'react';
import type { DialogKind } from '../logic/dialogs/dialog-kinds';
import { whenIdle } from '../state/bridge/when-idle';
import { loadDictionary } from '../texts/dictionaries';

/** In the order in which they are fetched and drawn. The screen reads from the dialog store whether it is open. */
export const DIALOG_LOADERS: Record<DialogKind, () => Promise<ComponentType>> = {
  palette: async () => (await import('../screens/palette/command-palette')).CommandPalette,
  addService: async () => (await import('../screens/add-service/add-service-dialog')).AddServiceDialog,
  serviceSettings: async () =>
    (await import('../screens/service-settings/service-settings-dialog')).ServiceSettingsDialog,
  settings: async () => (await import('../screens/settings/load-settings-sheet')).loadSettingsSheet(),
  activity: async () => (await import('../features/assistant/activity/activity-panel')).ActivityPanel,
  tasks: async () => (await import('../screens/tools/task-manager/task-manager')).TaskManager,
  downloads: async () => (await import('../screens/tools/downloads/downloads-panel')).DownloadsPanel,
  shortcuts: async () => (await import('../screens/tools/shortcuts-help/shortcuts-help')).ShortcutsHelp,
  workspaceEditor: async () => (await import('../screens/workspace-editor/workspace-editor')).WorkspaceEditor,
  remove: async () => (await import('../screens/remove-dialogs/remove-service-dialog')).RemoveServiceDialog,
  workspaceRemove: async () =>
    (await import('../screens/remove-dialogs/remove-workspace-dialog')).RemoveWorkspaceDialog,
};

// These search or show texts of both languages.
const NEEDS_ENGLISH: readonly DialogKind[] = ['palette', 'settings', 'shortcuts'];

export async function loadDialog(kind: DialogKind): Promise<ComponentType> {
  const [screen] = await Promise.all([
    DIALOG_LOADERS[kind](),
    NEEDS_ENGLISH.includes(kind) && loadDictionary('en'), // never fails; without it the dialog still opens
  ]);
  return screen;
}

/** Fetches every dialog's code once the page has nothing else to do. */
export function prefetchDialogs() {
  return whenIdle(() => {
    for (const load of Object.values(DIALOG_LOADERS)) load().catch(() => {}); // it is loaded again when it is opened
  });
}
