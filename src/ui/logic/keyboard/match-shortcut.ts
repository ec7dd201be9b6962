// Which command of the application a key press means.

import type { Platform } from '../../../shared/app/app-info';
import { bindingsOf, commandId, listBindings, resolveKeyRules } from '../../../shared/bridge/key-bindings';
import type { ShortcutCommand } from '../../../shared/bridge/keyboard-commands';

export type KeyPress = Pick<KeyboardEvent, 'key' | 'code' | 'ctrlKey' | 'metaKey' | 'shiftKey' | 'altKey'>;

const MODIFIERS = ['control', 'meta', 'shift', 'alt'] as const;
const MAX_ACCOUNT_SHORTCUTS = 5;
let accountShortcutCount = 0;

/** One chat account needs no shortcuts between accounts. */
export const setHvChatAccountShortcutCount = (count: number) => {
  accountShortcutCount = count > 1 ? Math.min(count, MAX_ACCOUNT_SHORTCUTS) : 0;
};

function makeTable(platform: Platform) {
  const bindings = [...bindingsOf('hvchat-account', platform), ...listBindings(platform)];
  return { bindings, rules: resolveKeyRules(bindings) };
}
/** Made once, for it is asked at every key press. */
const tables = new Map<Platform, ReturnType<typeof makeTable>>();

function findCommand({ key, code, ctrlKey, metaKey, shiftKey, altKey }: KeyPress, platform: Platform) {
  const table = tables.get(platform) ?? makeTable(platform);
  tables.set(platform, table);
  const held = { control: ctrlKey, meta: metaKey, shift: shiftKey, alt: altKey };
  const rule = table.rules.find(
    (candidate) =>
      (candidate.key === undefined || candidate.key === key.toLowerCase()) &&
      (candidate.code === undefined || candidate.code === code) &&
      MODIFIERS.every((modifier) => candidate.modifiers.includes(modifier) === held[modifier]),
  );
  return table.bindings.find(({ command }) => commandId(command) === rule?.id)?.command ?? null;
}

export function matchKeyShortcut(press: KeyPress, platform: Platform): ShortcutCommand | null {
  const command = findCommand(press, platform);
  return command?.kind === 'hvchat-account' && command.index >= accountShortcutCount ? null : command;
}
