// Ctrl+Shift+1 to 5 show the chat accounts, as long as there are several. In a service those keys are its own.
import type { Modifier } from '../../../host/api';
import type { KeyBinding } from '../../desktop/shortcuts/key-bindings';

export const accountKeys = (count: number, isMac: boolean): KeyBinding[] =>
  Array.from({ length: count }, (_, index) => ({
    command: { kind: 'hvchat-account', index },
    code: `Digit${index + 1}`,
    modifiers: [isMac ? 'meta' : 'control', 'shift'] satisfies Modifier[],
    isOnlyInUi: true,
  }));
