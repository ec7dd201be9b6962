// Carries out keyboard commands. They come from two sides: from the page, and from the core, which hears keys while a
// service has the focus. One key press may arrive from both.
import type { ShortcutCommand } from '../../../shared/bridge/keyboard-commands';
import { searchHvChat, switchHvChatAccount, useHvChatShellStore } from '../../state/chat/hv-chat-shell-store';
import { isTeamPanelOpen } from '../../state/live-resources/team-status';
import { useAppStore } from '../../state/store/app-store';
import { selectWorkspaceServices } from '../../state/store/selectors';
import { lockNow } from '../actions/lock';
import { activateService, cycleService, reloadActiveService } from '../actions/services';
import { toggleCompactSidebar } from '../actions/settings';
import { activateWorkspaceAt } from '../actions/workspaces';
import {
  anyDialogOpen,
  openFind,
  toggleDownloads,
  togglePalette,
  toggleSettings,
  toggleShortcuts,
  toggleTasks,
  useDialogStore,
} from '../dialogs/dialog-store';
import { canFindInPage } from '../model/can-find';
import { noteInputModality } from './input-modality';
import { isRecordingShortcut } from './recording-shortcut';

export type ShortcutSource = 'renderer' | 'main';

const DEDUPE_WINDOW_MS = 150;

const keyOf = (command: ShortcutCommand) => ('index' in command ? `${command.kind}:${command.index}` : command.kind);

/** Answers whether a command is to run, or is the other side's copy of one that just has. */
export function createShortcutDeduper() {
  const lastRuns = new Map<string, { at: number; source: ShortcutSource }>();
  return (command: ShortcutCommand, source: ShortcutSource, now = performance.now()): boolean => {
    const key = keyOf(command);
    const last = lastRuns.get(key);
    if (last && last.source !== source && now - last.at <= DEDUPE_WINDOW_MS) {
      lastRuns.delete(key);
      return false;
    }
    lastRuns.set(key, { at: now, source });
    return true;
  };
}

const isFirstCopy = createShortcutDeduper();

function runFind() {
  if (useHvChatShellStore.getState().open) return searchHvChat();
  const state = useAppStore.getState();
  if (isTeamPanelOpen()) return; // nobody sees the service below it
  if (state.activeId !== null && canFindInPage(state, state.activeId)) openFind();
}

/** Searches the settings, unless another dialog lies above them. */
function findSetting() {
  const search = document.querySelector<HTMLInputElement>('[data-settings-search]');
  const focused = document.activeElement;
  if (!search || (focused !== document.body && !search.closest('[role=dialog]')?.contains(focused))) return;
  search.focus();
  search.select();
}

function activateServiceAt(index: number) {
  const service = selectWorkspaceServices(useAppStore.getState())[index];
  return service && activateService(service.id);
}

type Handler = (index: number) => unknown;
const isDialogOpen = () => anyDialogOpen(useDialogStore.getState());
/** For what would change what lies behind a dialog. */
const withoutDialog =
  (run: Handler): Handler =>
  (index) =>
    isDialogOpen() || run(index);

/** Null: the core carries it out. */
const HANDLERS: Readonly<Record<ShortcutCommand['kind'], Handler | null>> = {
  palette: togglePalette,
  settings: toggleSettings,
  'toggle-sidebar': toggleCompactSidebar,
  lock: lockNow,
  'shortcuts-help': toggleShortcuts,
  'task-manager': toggleTasks,
  downloads: toggleDownloads,
  find: () => (isDialogOpen() ? findSetting() : runFind()),
  'next-service': withoutDialog(() => cycleService(1)),
  'prev-service': withoutDialog(() => cycleService(-1)),
  'switch-service': withoutDialog(activateServiceAt),
  'reload-service': withoutDialog(() => isTeamPanelOpen() || reloadActiveService()),
  'switch-workspace': withoutDialog(activateWorkspaceAt),
  'hvchat-account': withoutDialog(switchHvChatAccount),
  zoom: null,
  'privacy-screen': null,
  'toggle-window': null,
};

/** What is opened behind the sign-in page, say, would wait there and surprise whoever has just signed in. */
const isBehindScreen = () => typeof document !== 'undefined' && document.querySelector('[data-screen]') !== null;

export function runShortcut(command: ShortcutCommand, source: ShortcutSource = 'renderer') {
  noteInputModality('keyboard');
  // The core hears some keys before the page does, and so before a recorder in it.
  if (isRecordingShortcut() || useAppStore.getState().lock.locked || !isFirstCopy(command, source)) return;
  if (command.kind !== 'lock' && isBehindScreen()) return;
  HANDLERS[command.kind]?.('index' in command ? command.index : 0);
}
