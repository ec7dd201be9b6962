// Carries out keyboard commands. They come from two sides: from the page, and from the core, which hears keys while a
// service has the focus. One key press may arrive from both.
import type { ShortcutCommand } from '../../../shared/bridge/ui-messages';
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

/** These would change what lies behind the dialog. */
function runBehindDialogs(command: ShortcutCommand) {
  switch (command.kind) {
    case 'next-service':
      return cycleService(1);
    case 'prev-service':
      return cycleService(-1);
    case 'switch-service': {
      const service = selectWorkspaceServices(useAppStore.getState())[command.index];
      return service && activateService(service.id);
    }
    case 'reload-service':
      return isTeamPanelOpen() ? undefined : reloadActiveService();
    case 'switch-workspace':
      return activateWorkspaceAt(command.index);
    case 'hvchat-account':
      return switchHvChatAccount(command.index);
    case 'find':
      return runFind();
    default:
      return; // zoom and the privacy screen belong to the core
  }
}

/** What is opened behind the sign-in page, say, would wait there and surprise whoever has just signed in. */
const isBehindScreen = () => typeof document !== 'undefined' && document.querySelector('[data-screen]') !== null;

export function runShortcut(command: ShortcutCommand, source: ShortcutSource = 'renderer') {
  noteInputModality('keyboard');
  // The core hears some keys before the page does, and so before a recorder in it.
  if (isRecordingShortcut() || useAppStore.getState().lock.locked || !isFirstCopy(command, source)) return;
  if (command.kind !== 'lock' && isBehindScreen()) return;
  switch (command.kind) {
    case 'palette':
      return togglePalette();
    case 'settings':
      return toggleSettings();
    case 'toggle-sidebar':
      return void toggleCompactSidebar();
    case 'lock':
      return void lockNow();
    case 'shortcuts-help':
      return toggleShortcuts();
    case 'task-manager':
      return toggleTasks();
    case 'downloads':
      return toggleDownloads();
    default:
      if (!anyDialogOpen(useDialogStore.getState())) void runBehindDialogs(command);
      else if (command.kind === 'find') findSetting();
  }
}
