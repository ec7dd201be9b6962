// Where the screens of the large dialogs come from: each is code of its own, loaded when it is first opened.
import type { ComponentType } from 'react';
import { whenIdle } from '../boot/when-idle';
import { hasServiceSettings } from '../service-settings/tabs';
import { hasSettings } from '../settings/section-loaders';
import { loadDictionary } from '../texts/dictionaries';
import { DIALOG_KINDS, type DialogKind } from './dialog-kinds';

/** The screen reads from the dialog store whether it is open. */
export const DIALOG_LOADERS: Partial<Record<DialogKind, () => Promise<ComponentType>>> = {
  palette: async () => (await import('../palette/command-palette')).CommandPalette,
  addService: async () => (await import('../add-service/add-service-dialog')).AddServiceDialog,
  tasks: async () => (await import('../task-manager/task-manager')).TaskManager,
  downloads: async () => (await import('../downloads/downloads-panel')).DownloadsPanel,
  shortcuts: async () => (await import('../shortcuts-help/shortcuts-help')).ShortcutsHelp,
  serviceSettings: async () => (await import('../service-settings/service-settings-dialog')).ServiceSettingsDialog,
  settings: async () => (await import('../settings/load-settings-sheet')).loadSettingsSheet(),
  workspaceEditor: async () => (await import('../workspace-editor/workspace-editor')).WorkspaceEditor,
  remove: async () => (await import('../remove-dialogs/remove-service-dialog')).RemoveServiceDialog,
  workspaceRemove: async () => (await import('../remove-dialogs/remove-workspace-dialog')).RemoveWorkspaceDialog,
};

/** Dialogs of which a build may lack single places. */
const HAS_PLACE: Partial<Record<DialogKind, (place: string) => boolean>> = {
  settings: hasSettings,
  serviceSettings: hasServiceSettings,
};

/** Whether this build has the dialog, and that place in it: what only leads to a missing one is not offered. */
export const hasDialog = (kind: DialogKind, place?: string): boolean =>
  DIALOG_LOADERS[kind] !== undefined && (place === undefined || HAS_PLACE[kind]?.(place) !== false);

// These search or show texts of both languages.
const NEEDS_ENGLISH: readonly DialogKind[] = ['palette', 'settings', 'shortcuts'];

export async function loadDialog(kind: DialogKind): Promise<ComponentType | undefined> {
  const [screen] = await Promise.all([
    DIALOG_LOADERS[kind]?.(),
    NEEDS_ENGLISH.includes(kind) && loadDictionary('en'), // never fails; without it the dialog still opens
  ]);
  return screen;
}

/** Fetches every dialog's code once the page has nothing else to do. */
export function prefetchDialogs() {
  return whenIdle(() => {
    for (const kind of DIALOG_KINDS) DIALOG_LOADERS[kind]?.().catch(() => {}); // it is loaded again when it is opened
  });
}
