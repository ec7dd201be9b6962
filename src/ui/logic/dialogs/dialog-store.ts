// Which dialogs and panels of the main window are open. Opening one of the main dialogs closes the others, except forms
// that hold something unsaved: those stay below. A few small dialogs open on top. Every screen reads here whether it is
// open; dialog-host.tsx loads the screens.

import { useAppStore } from '../../state/store/app-store';
import { createUiStore } from '../../state/store/ui-store';
import type { DialogInputs, DialogKind } from './dialog-kinds';

type ByKind<Value> = Readonly<Partial<Record<DialogKind, Value>>>;

export type DialogState = {
  /** The open dialogs, each with what it was opened with. */
  open: Readonly<Partial<DialogInputs>>;
  /** Grows with each opening, so that a form starts afresh. */
  openings: ByKind<number>;
  /** The kinds that have been opened at least once: their screens stay mounted. */
  loaded: ByKind<true>;
  /** Forms into which the user has entered something that is not saved yet. */
  unsaved: ByKind<boolean>;
  find: { open: boolean; nonce: number };
  onboarding: boolean;
};

export const useDialogStore = createUiStore<DialogState>({
  open: {},
  openings: {},
  loaded: {},
  unsaved: {},
  find: { open: false, nonce: 0 },
  onboarding: false,
});

/** What the dialog was opened with; undefined while it is closed. */
export const dialogInput = <Kind extends DialogKind>(kind: Kind) => useDialogStore.getState().open[kind];
export const useDialogInput = <Kind extends DialogKind>(kind: Kind) => useDialogStore(({ open }) => open[kind]);

export const isDialogOpen = (kind: DialogKind) => dialogInput(kind) !== undefined;
export const useIsDialogOpen = (kind: DialogKind) => useDialogStore(({ open }) => open[kind] !== undefined);

/** The number of the dialog's latest opening: a key for its form. */
export const useDialogOpening = (kind: DialogKind) => useDialogStore(({ openings }) => openings[kind] ?? 0);
/** For after an `await`: the user may have closed the dialog meanwhile, and opened it again for something else. */
export const isStillOpen = (kind: DialogKind, opening: number) =>
  isDialogOpen(kind) && useDialogStore.getState().openings[kind] === opening;

/** The find bar and the first-run guide do not count. */
export const anyDialogOpen = ({ open }: DialogState): boolean => Object.keys(open).length > 0;

export const isHalfFilled = ({ open, unsaved }: DialogState, kind: DialogKind): boolean =>
  open[kind] !== undefined && unsaved[kind] === true;

let focusBefore: HTMLElement | null = null;

/** What had the focus before the first dialog opened. Asking also forgets it. */
export function takeFocusReturn(): HTMLElement | null {
  const element = focusBefore;
  focusBefore = null;
  return element;
}

const halfFilledForms = (state: DialogState): DialogState['open'] =>
  Object.fromEntries(Object.entries(state.open).filter(([kind]) => isHalfFilled(state, kind as DialogKind)));

/** With `isOnTop` the open dialogs stay below it. */
export function openDialog<Kind extends DialogKind>(
  kind: Kind,
  input: DialogInputs[Kind],
  { isOnTop = false }: { isOnTop?: boolean } = {},
) {
  if (!isOnTop && !anyDialogOpen(useDialogStore.getState()) && typeof document !== 'undefined') {
    const focused = document.activeElement;
    focusBefore = focused instanceof HTMLElement && focused !== document.body ? focused : null;
  }
  useDialogStore.setState((state) => ({
    open: { ...(isOnTop ? state.open : halfFilledForms(state)), [kind]: input },
    openings: { ...state.openings, [kind]: (state.openings[kind] ?? 0) + 1 },
    loaded: state.loaded[kind] ? state.loaded : { ...state.loaded, [kind]: true },
  }));
}

export const closeDialog = (kind: DialogKind) =>
  useDialogStore.setState(({ open: { [kind]: _, ...open } }) => ({ open }));
export const closeAllDialogs = () => useDialogStore.setState({ open: {} });

export const toggleDialog = <Kind extends DialogKind>(kind: Kind, input: DialogInputs[Kind]) =>
  isDialogOpen(kind) ? closeDialog(kind) : openDialog(kind, input);

export const setUnsaved = (kind: DialogKind, isUnsaved: boolean) =>
  useDialogStore.setState(({ unsaved }) => ({ unsaved: { ...unsaved, [kind]: isUnsaved } }));

/** Its screen broke or never came: the next opening loads it again. */
export const forgetDialog = (kind: DialogKind) =>
  useDialogStore.setState(({ loaded: { [kind]: _, ...loaded } }) => ({ loaded }));

// The shell's own dialogs, which many screens open. A feature calls `openDialog` and `closeDialog` from its own folder.

export const openPalette = () => openDialog('palette', {});
export const closePalette = () => closeDialog('palette');
export const togglePalette = () => toggleDialog('palette', {});

export const openAddService = (preset: string | null = null) => openDialog('addService', { preset });
export const closeAddService = () => closeDialog('addService');

export const openServiceSettings = (id: string, focus = 'general') => openDialog('serviceSettings', { id, focus });
export const closeServiceSettings = () => closeDialog('serviceSettings');

export const openSettings = (tab = 'general') => openDialog('settings', { tab });
export const closeSettings = () => closeDialog('settings');
export const toggleSettings = () => toggleDialog('settings', { tab: 'general' });
/** Does nothing while the settings are closed. */
export const setSettingsTab = (tab: string) =>
  useDialogStore.setState((state) => (state.open.settings ? { open: { ...state.open, settings: { tab } } } : state));

export const openActivity = (commandId: string | null = null) => openDialog('activity', { commandId });
export const closeActivity = () => closeDialog('activity');

export const closeTasks = () => closeDialog('tasks');
export const toggleTasks = () => toggleDialog('tasks', {});

export const openDownloads = () => openDialog('downloads', {});
export const closeDownloads = () => closeDialog('downloads');
export const toggleDownloads = () => toggleDialog('downloads', {});

export const closeShortcuts = () => closeDialog('shortcuts');
export const toggleShortcuts = () => toggleDialog('shortcuts', {});

export const openRemove = (id: string) => openDialog('remove', { id }, { isOnTop: true });
export const closeRemove = () => closeDialog('remove');

/** With `nested` it opens over the settings instead of in their place. */
export const openWorkspaceEditor = (id: string | null = null, assign: string | null = null, { nested = false } = {}) =>
  openDialog('workspaceEditor', { id, assign }, { isOnTop: nested });
export const closeWorkspaceEditor = () => closeDialog('workspaceEditor');

export const openWorkspaceRemove = (id: string) => openDialog('workspaceRemove', { id }, { isOnTop: true });
export const closeWorkspaceRemove = () => closeDialog('workspaceRemove');

export const openFind = () => useDialogStore.setState(({ find }) => ({ find: { open: true, nonce: find.nonce + 1 } }));
export const closeFind = () =>
  useDialogStore.setState((state) => (state.find.open ? { find: { ...state.find, open: false } } : state));
// It searches one service. Above the next it would take the cursor, though only for a moment.
useAppStore.subscribe((now, before) => {
  if (now.activeId !== before.activeId) closeFind();
});

export const setOnboarding = (onboarding: boolean) =>
  useDialogStore.setState((state) => (state.onboarding === onboarding ? state : { onboarding }));
