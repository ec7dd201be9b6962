// What shortcuts call a key, by its place: so that it does not depend on the keyboard's script.
const NAMES: ReadonlyMap<string, string> = new Map([
  ['ArrowUp', 'Up'],
  ['ArrowDown', 'Down'],
  ['ArrowLeft', 'Left'],
  ['ArrowRight', 'Right'],
  ['Minus', '-'],
  ['Equal', '='],
  ['BracketLeft', '['],
  ['BracketRight', ']'],
  ['Backslash', '\\'],
  ['Semicolon', ';'],
  ['Quote', "'"],
  ['Comma', ','],
  ['Period', '.'],
  ['Slash', '/'],
  ['Backquote', '`'],
  ...['Space', 'Home', 'End', 'PageUp', 'PageDown', 'Insert', 'Delete', 'Backspace', 'Enter', 'Tab', 'Escape'].map(
    (name) => [name, name] as const,
  ),
]);

const MODIFIER = /^(?:Control|Shift|Alt|Meta|OS|AltGraph)(?:Left|Right)?$/;

/** It makes no shortcut alone. */
export const isModifier = ({ key, code }: Pick<KeyboardEvent, 'key' | 'code'>) =>
  MODIFIER.test(code) || MODIFIER.test(key);

export function acceleratorKeyOfCode(code: string): string | null {
  const character = /^(?:Key([A-Z])|Digit(\d))$/.exec(code);
  if (character) return character[1] ?? character[2] ?? null;
  if (/^F(?:[1-9]|1\d|2[0-4])$/.test(code)) return code;
  return NAMES.get(code) ?? null;
}
