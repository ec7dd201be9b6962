// Turns the page's own key presses into commands.
import { useEffect } from 'react';
import type { Platform } from '../../../shared/app/app-info';
import { KEYBOARD_COMMANDS, nameOfCommand } from '../../../shared/bridge/keyboard-commands';
import { matchKeyShortcut } from './match-shortcut';
import { isRecordingShortcut } from './recording-shortcut';
import { runShortcut } from './run-shortcut';

function handleKey(event: KeyboardEvent, platform: Platform) {
  if (isRecordingShortcut()) return;
  const command = matchKeyShortcut(event, platform);
  if (!command) return;
  event.preventDefault();
  event.stopPropagation();
  // A held key goes on through the services, but must not reload a page again and again.
  if (!event.repeat || KEYBOARD_COMMANDS[nameOfCommand(command)].repeats) runShortcut(command);
}

export function useShortcutKeys(platform: Platform) {
  useEffect(() => {
    const listener = (event: KeyboardEvent) => handleKey(event, platform);
    window.addEventListener('keydown', listener, true);
    return () => window.removeEventListener('keydown', listener, true);
  }, [platform]);
}
