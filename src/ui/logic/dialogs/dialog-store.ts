// Which dialogs and panels of the main window are open. Opening one of the main dialogs closes the others, except forms
// that hold something unsaved: those stay below. A few small dialogs open on top. Every screen reads here whether it is open; dialog-host.tsx loads the screens. Opening one that this
// build lacks does nothing: it would count as open unseen, and keep the keys from whatever lies below.

import { hasDialog } from '../../boot/lists/dialog-loaders';
import { createUiStore } from '../../state/store/ui-store';
import type { DialogKind } from './dialog-kinds';

export type DialogState = {
  palette: boolean;
  /** `preset` is the catalog entry to set up at once. `nonce` grows with each opening, so that a form starts afresh. */
  addService: { open: boolean; preset: string | null; nonce: number };
  /** `focus` is the section to show. */
  serviceSettings: { id: string; focus: string } | null;
  settings: { tab: string } | null;
  activity: boolean;
  /** The command to show in the activity panel. */
  activityFocus: string | null;
  removeId: string | null;
  tasks: boolean;
  downloads: boolean;
  shortcuts: boolean;
  /** Without an id it makes a new workspace; `assign` is a service to put into it. */
  workspaceEditor: { open: boolean; id: string | null; assign: string | null; nonce: number };
  workspaceRemoveId: string | null;
  find: { open: boolean; nonce: number };
  onboarding: boolean;
  /** The kinds that have been opened at least once: their screens stay mounted. */
  loaded: Readonly<Partial<Record<DialogKind, true>>>;
  /** Forms into which the user has entered something that is not saved yet. */
  unsaved: Readonly<Partial<Record<FormKind, boolean>>>;
};

export type FormKind = 'addService' | 'workspaceEditor';

export const useDialogStore = createUiStore<DialogState>({
  palette: false,
  addService: { open: false, preset: null, nonce: 0 },
  serviceSettings: null,
  settings: null,
  activity: false,
  activityFocus: null,
  removeId: null,
  tasks: false,
  downloads: false,
  shortcuts: false,
  workspaceEditor: { open: false, id: null, assign: null, nonce: 0 },
  workspaceRemoveId: null,
  find: { open: false, nonce: 0 },
  onboarding: false,
  loaded: {},
  unsaved: {},
});

/** The find bar and the first-run guide do not count. */
export const anyDialogOpen = (state: DialogState): boolean =>
  state.palette ||
  state.addService.open ||
  state.activity ||
  state.tasks ||
  state.downloads ||
  state.shortcuts ||
  state.workspaceEditor.open ||
  state.serviceSettings !== null ||
  state.settings !== null ||
  state.removeId !== null ||
  state.workspaceRemoveId !== null;

let focusBefore: HTMLElement | null = null;

/** What had the focus before the first dialog opened. Asking also forgets it. */
export function takeFocusReturn(): HTMLElement | null {
  const element = focusBefore;
  focusBefore = null;
  return element;
}

const allClosed = ({ addService, workspaceEditor }: DialogState): Partial<DialogState> => ({
  palette: false,
  addService: { ...addService, open: false },
  serviceSettings: null,
  settings: null,
  activity: false,
  activityFocus: null,
  removeId: null,
  tasks: false,
  downloads: false,
  shortcuts: false,
  workspaceEditor: { ...workspaceEditor, open: false },
  workspaceRemoveId: null,
});

export const isHalfFilled = (state: DialogState, kind: FormKind): boolean =>
  state[kind].open && state.unsaved[kind] === true;

const othersClosed = (state: DialogState): Partial<DialogState> => ({
  ...allClosed(state),
  ...(isHalfFilled(state, 'addService') && { addService: state.addService }),
  ...(isHalfFilled(state, 'workspaceEditor') && { workspaceEditor: state.workspaceEditor }),
});

const marked = ({ loaded }: DialogState, kind: DialogKind): DialogState['loaded'] =>
  loaded[kind] ? loaded : { ...loaded, [kind]: true };

type Change = (state: DialogState) => Partial<DialogState>;

function openAlone(kind: DialogKind, change: Change, place?: string) {
  if (!hasDialog(kind, place)) return;
  if (!anyDialogOpen(useDialogStore.getState()) && typeof document !== 'undefined') {
    const focused = document.activeElement;
    focusBefore = focused instanceof HTMLElement && focused !== document.body ? focused : null;
  }
  useDialogStore.setState((state) => ({ ...othersClosed(state), ...change(state), loaded: marked(state, kind) }));
}

function openOnTop(kind: DialogKind, change: Change) {
  if (hasDialog(kind)) useDialogStore.setState((state) => ({ ...change(state), loaded: marked(state, kind) }));
}

export const setUnsaved = (kind: FormKind, isUnsaved: boolean) =>
  useDialogStore.setState(({ unsaved }) => ({ unsaved: { ...unsaved, [kind]: isUnsaved } }));

/** Its screen broke or never came: the next opening loads it again. */
export const forgetDialog = (kind: DialogKind) =>
  useDialogStore.setState(({ loaded: { [kind]: _, ...loaded } }) => ({ loaded }));

export const closeAllDialogs = () => useDialogStore.setState(allClosed);

export const openPalette = () => openAlone('palette', () => ({ palette: true }));
export const closePalette = () => useDialogStore.setState({ palette: false });
export const togglePalette = () => (useDialogStore.getState().palette ? closePalette() : openPalette());

export const openAddService = (preset: string | null = null) =>
  openAlone('addService', ({ addService }) => ({ addService: { open: true, preset, nonce: addService.nonce + 1 } }));
export const closeAddService = () =>
  useDialogStore.setState(({ addService }) => ({ addService: { ...addService, open: false } }));

export const openServiceSettings = (id: string, focus = 'general') =>
  openAlone('serviceSettings', () => ({ serviceSettings: { id, focus } }), focus);
export const closeServiceSettings = () => useDialogStore.setState({ serviceSettings: null });

export const openSettings = (tab = 'general') => openAlone('settings', () => ({ settings: { tab } }), tab);
export const closeSettings = () => useDialogStore.setState({ settings: null });
export const toggleSettings = () => (useDialogStore.getState().settings ? closeSettings() : openSettings());
/** Does nothing while the settings are closed. */
export const setSettingsTab = (tab: string) =>
  useDialogStore.setState((state) => (state.settings && hasDialog('settings', tab) ? { settings: { tab } } : state));

export const openActivity = (commandId: string | null = null) =>
  openAlone('activity', () => ({ activity: true, activityFocus: commandId }));
export const closeActivity = () => useDialogStore.setState({ activity: false, activityFocus: null });

export const closeTasks = () => useDialogStore.setState({ tasks: false });
export const toggleTasks = () =>
  useDialogStore.getState().tasks ? closeTasks() : openAlone('tasks', () => ({ tasks: true }));

export const openDownloads = () => openAlone('downloads', () => ({ downloads: true }));
export const closeDownloads = () => useDialogStore.setState({ downloads: false });
export const toggleDownloads = () => (useDialogStore.getState().downloads ? closeDownloads() : openDownloads());

export const closeShortcuts = () => useDialogStore.setState({ shortcuts: false });
export const toggleShortcuts = () =>
  useDialogStore.getState().shortcuts ? closeShortcuts() : openAlone('shortcuts', () => ({ shortcuts: true }));

export const openRemove = (serviceId: string) => openOnTop('remove', () => ({ removeId: serviceId }));
export const closeRemove = () => useDialogStore.setState({ removeId: null });

/** With `nested` it opens over the settings instead of in their place. */
export function openWorkspaceEditor(
  id: string | null = null,
  assign: string | null = null,
  { nested = false }: { nested?: boolean } = {},
) {
  const open = nested ? openOnTop : openAlone;
  open('workspaceEditor', ({ workspaceEditor }) => ({
    workspaceEditor: { open: true, id, assign, nonce: workspaceEditor.nonce + 1 },
  }));
}
export const closeWorkspaceEditor = () =>
  useDialogStore.setState(({ workspaceEditor }) => ({ workspaceEditor: { ...workspaceEditor, open: false } }));

export const openWorkspaceRemove = (id: string) => openOnTop('workspaceRemove', () => ({ workspaceRemoveId: id }));
export const closeWorkspaceRemove = () => useDialogStore.setState({ workspaceRemoveId: null });

export const openFind = () => useDialogStore.setState(({ find }) => ({ find: { open: true, nonce: find.nonce + 1 } }));
export const closeFind = () =>
  useDialogStore.setState((state) => (state.find.open ? { find: { ...state.find, open: false } } : state));

export const setOnboarding = (onboarding: boolean) =>
  useDialogStore.setState((state) => (state.onboarding === onboarding ? state : { onboarding }));
