// Turns the keys that the pages never see into commands. Features may add keys of their own.
import type { App, KeyPress, KeyRule } from '../../../host/api';
import { createEvent } from '../../../shared/base/event';
import { commandId, type KeyBinding, listBindings, resolveKeyRules } from '../../../shared/bridge/key-bindings';
import { KEYBOARD_COMMANDS, nameOfCommand, type ShortcutCommand } from '../../../shared/bridge/keyboard-commands';
import type { Logger } from '../../base/logging/log';

const factsOf = ({ command }: KeyBinding) => KEYBOARD_COMMANDS[nameOfCommand(command)];

export type KeyboardDeps = {
  platform: App['platform'];
  /** `serviceId`: whose page had the focus; null for the main window's own. */
  onShortcut: (command: ShortcutCommand, serviceId: string | null) => void;
  log: Pick<Logger, 'error'>;
};
export type Keyboard = ReturnType<typeof createKeyboard>;

export function createKeyboard({ platform, onShortcut, log }: KeyboardDeps) {
  const own = listBindings(platform);
  const ofFeatures = new Map<string, readonly KeyBinding[]>();
  const rulesChanged = createEvent<void>((err) => log.error('aturan pintasan gagal diterapkan', { err }));
  let rules = resolveAll();

  /** Keys of features come first. */
  function allBindings() {
    return [...[...ofFeatures.values()].flat(), ...own];
  }
  function resolveAll() {
    const all = allBindings();
    return {
      ui: resolveKeyRules(all),
      service: resolveKeyRules(all.filter(({ isOnlyInUi }) => !isOnlyInUi)),
      popup: resolveKeyRules(all.filter((binding) => factsOf(binding).hidesServices)),
    };
  }

  return Object.freeze({
    rules: (place: 'ui' | 'service' | 'popup'): readonly KeyRule[] => rules[place],
    /** The pages need the new rules. */
    onRulesChanged: rulesChanged.on,
    /** Replaces what the same feature has bound before. */
    bind(feature: string, bindings: readonly KeyBinding[]) {
      ofFeatures.set(feature, bindings);
      rules = resolveAll();
      rulesChanged.emit();
    },
    press({ type, isKept, isInjected, isRepeat, isBesidePages, ruleId }: KeyPress, serviceId: string | null) {
      if (type !== 'down' || !isKept || isInjected) return;
      const binding = allBindings().find(({ command }) => commandId(command) === ruleId);
      if (!binding || (isBesidePages && !factsOf(binding).hidesServices)) return;
      if (!isRepeat || factsOf(binding).repeats) onShortcut(binding.command, serviceId);
    },
  });
}
