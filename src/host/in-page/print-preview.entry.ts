// Tells the host which keys the browser's print preview gets, and keeps the browser's commands from them: they would open
// its own windows.
import { type PressedKey, resolveKey } from './key-rules';

/** The host puts it there. */
declare const tellKey: (pressedKey: string) => void;

const takeKey = (event: KeyboardEvent) => {
  const { key, code, ctrlKey, altKey, shiftKey, metaKey, repeat } = event;
  const { isBrowserCommand, isTold } = resolveKey(event, []);
  if (isBrowserCommand) event.preventDefault();
  const pressed: PressedKey = { key, code, ctrlKey, altKey, shiftKey, metaKey };
  if (isTold && !repeat) tellKey(JSON.stringify(pressed));
};
addEventListener('keydown', takeKey, true);
