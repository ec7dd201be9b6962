// Every keyboard command of the application, with its keys. The core keeps these keys from the pages; the window, the
// menu and the shortcuts help read them here, too. For a new row the compiler asks each of them what it does there.

type KeyboardCommand = {
  /** All others are the window's. */
  isRunByCore?: true;
  /** It comes with an index, which counts from 0: that of the digit. */
  isNumbered?: true;
  /**
   * As menus write them; people are shown the first. "1–9" stands for each of these digits. Where two rows fit a key
   * press, the upper one counts.
   */
  keys: readonly string[];
  /** Services have commands of their own on these: they work only while the window's own page has the keyboard. */
  keysInWindow?: readonly string[];
  /** Again and again while the key is held. */
  repeats?: true;
  /** It works in a service's popup and beside an open menu or box, too, where all other commands wait. */
  hidesServices?: true;
};

const TABLE = {
  'shortcuts-help': { keys: ['F1'], keysInWindow: ['CmdOrCtrl+/', 'CmdOrCtrl+Shift+/'] },
  'task-manager': { keys: ['Shift+Escape'] },
  'next-service': { keys: ['Ctrl+Tab'], repeats: true },
  'prev-service': { keys: ['Ctrl+Shift+Tab'], repeats: true },
  /** -1 stands for all services. */
  'switch-workspace': { isNumbered: true, keys: ['CmdOrCtrl+Alt+1–9'], keysInWindow: ['CmdOrCtrl+Alt+0'] },
  'zoom out': {
    isRunByCore: true,
    keys: ['-', 'Shift+-', 'Shift+_', 'NumpadSubtract', 'Shift+NumpadSubtract'].map((keys) => `CmdOrCtrl+${keys}`),
    repeats: true,
  },
  'zoom reset': { isRunByCore: true, keys: ['CmdOrCtrl+0', 'CmdOrCtrl+Numpad0'], repeats: true },
  palette: { keys: ['CmdOrCtrl+Shift+K'], keysInWindow: ['CmdOrCtrl+K'] },
  lock: { keys: ['CmdOrCtrl+Shift+L'], hidesServices: true },
  'toggle-sidebar': { keys: [], keysInWindow: ['CmdOrCtrl+B'] },
  settings: { keys: ['CmdOrCtrl+,'] },
  'reload-service': { keys: ['CmdOrCtrl+R'] },
  find: { keys: ['CmdOrCtrl+F'] },
  downloads: { keys: ['CmdOrCtrl+J'] },
  'switch-service': { isNumbered: true, keys: ['CmdOrCtrl+1–9'] },
  /** Below the services: the 1 of a Czech keyboard types a plus. */
  'zoom in': {
    isRunByCore: true,
    keys: ['=', 'Shift+=', 'Plus', 'Shift+Plus', 'NumpadAdd', 'Shift+NumpadAdd'].map((keys) => `CmdOrCtrl+${keys}`),
    repeats: true,
  },
  /** Its keys are bound while there are several accounts. */
  'hvchat-account': { isNumbered: true, keys: [], keysInWindow: ['CmdOrCtrl+Shift+1–5'] },
  /** People choose the keys of these themselves. */
  'privacy-screen': { isRunByCore: true, keys: [], hidesServices: true },
  'toggle-window': { isRunByCore: true, keys: [] },
} as const satisfies Record<string, KeyboardCommand>;

export type CommandName = keyof typeof TABLE;
export const KEYBOARD_COMMANDS: Readonly<Record<CommandName, KeyboardCommand>> = TABLE;
export const COMMAND_NAMES = Object.keys(TABLE) as CommandName[];

type CommandOf<Name extends CommandName> = Name extends `${infer Kind} ${infer Action}`
  ? { kind: Kind; action: Action }
  : (typeof TABLE)[Name] extends { isNumbered: true }
    ? { kind: Name; index: number }
    : { kind: Name };
export type ShortcutCommand = { [Name in CommandName]: CommandOf<Name> }[CommandName];
/** What is left to the window's page. */
export type WindowCommand = {
  [Name in CommandName]: (typeof TABLE)[Name] extends { isRunByCore: true } ? never : CommandOf<Name>;
}[CommandName];

/** `digit`: of a numbered command. */
export function commandOf(name: CommandName, digit = 0): ShortcutCommand {
  const [kind, action] = name.split(' ');
  const more = KEYBOARD_COMMANDS[name].isNumbered ? { index: digit - 1 } : action && { action };
  return { kind, ...more } as ShortcutCommand;
}
/** The keys that people are shown, as menus write them; empty where the command has none. */
export function shownKeys(name: CommandName, digit?: number | string): string {
  const { keys, keysInWindow = [] } = KEYBOARD_COMMANDS[name];
  const [shown = ''] = [...keys, ...keysInWindow];
  return digit === undefined ? shown : shown.replace(/\d–\d/, String(digit));
}
export const nameOfCommand = (command: ShortcutCommand): CommandName =>
  'action' in command ? `${command.kind} ${command.action}` : command.kind;
