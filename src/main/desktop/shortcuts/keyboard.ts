// Turns the keys that the pages never see into commands. Features may add keys of their own.
import type { App, KeyPress, KeyRule } from '../../../host/api';
import { createEvent } from '../../../shared/base/event';
import { commandId, type KeyBinding, listBindings, resolveKeyRules } from '../../../shared/bridge/key-bindings';
import { KEYBOARD_COMMANDS, nameOfCommand, type ShortcutCommand } from '../../../shared/bridge/keyboard-commands';
import type { Logger } from '../../base/logging/log';
import { createTimerSlot } from '../../base/timing/timer-slot';
import type { Timers } from '../../base/timing/timers';

const ENTER: KeyRule = { key: 'enter', modifiers: [], isKept: true };
/** Hardly anybody sees what the lock has hidden, and answers, any sooner. */
const LATE_ENTER_MS = 700;

const factsOf = ({ command }: KeyBinding) => KEYBOARD_COMMANDS[nameOfCommand(command)];

export type KeyboardDeps = {
  platform: App['platform'];
  /** `serviceId`: whose page had the focus; null for the main window's own. */
  onShortcut: (command: ShortcutCommand, serviceId: string | null) => void;
  timers: Pick<Timers, 'after'>;
  log: Pick<Logger, 'error'>;
};
export type Keyboard = ReturnType<typeof createKeyboard>;

export function createKeyboard({ platform, onShortcut, timers, log }: KeyboardDeps) {
  const own = listBindings(platform);
  const ofFeatures = new Map<string, readonly KeyBinding[]>();
  const rulesChanged = createEvent<void>((err) => log.error('aturan pintasan gagal diterapkan', { err }));
  const lateEnter = createTimerSlot(timers);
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
    rules: (place: 'ui' | 'service' | 'popup'): readonly KeyRule[] =>
      lateEnter.isSet() ? [ENTER, ...rules[place]] : rules[place],
    rulesAbovePages: () => rules.popup,
    /** The pages need the new rules. */
    onRulesChanged: rulesChanged.on,
    /**
     * The lock has just opened, which it does with the last digit of a PIN. Whoever presses Enter all the same means the
     * lock: the page behind it would send half a message, or half a password.
     */
    ignoreLateEnter() {
      lateEnter.set(LATE_ENTER_MS, rulesChanged.emit);
      rulesChanged.emit();
    },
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
