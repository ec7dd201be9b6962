// Keeps back what the person types while the focus is on its way. A click and a key that may command something are seen
// at the display before the browser gets them, so that not even the next letter can come too early.
//
// The keys that hide what the window shows are taken here for good, whoever has the keyboard: a page, a list or a preview
// of the browser, or a dialog in a window of its own.
import type { HeldKeys } from '../../api';
import type { ReportError } from '../../events';
import { type PressedKey, resolveKey } from '../../in-page/key-rules';
import type { WireKeyRule } from '../../in-page/page-wire';
import type { XWindow } from '../../x11-link';
import { type DragRegions, isDragged } from '../window/drag-regions';
import { ALT, CAPS_LOCK, CONTROL, type KeySymbols, META, NUM_LOCK, nameKey, SHIFT } from './key-names';
import type { X11Input } from './x11-input';
import type { GrabbedKey, KeyGrab, X11Keys } from './x11-keys';

/** Each is a connection that nobody else uses: the display counts grabs by connection. */
export type KeyHoldDeps = {
  keys: Pick<X11Keys, keyof X11Keys>;
  input: Pick<X11Input, keyof X11Input>;
  onHidingKey: (pressed: PressedKey) => void;
  report: ReportError;
};

/** As a page names it. */
export type ToldKey = { key: string; hasControl: boolean };

/** A keyboard must never stay dead, whoever forgets it. */
const HOLD_LIMIT_MS = 4_000;
/** The same for all programs of the desktop. */
const INPUT_LIMIT_MS = 700;
/** For the page to say that it has a command or a click: the browser itself may have taken it, or another window. */
const TOLD_LIMIT_MS = 1_000;
/** No keyboard begins to repeat a key so soon. */
const REPEAT_MS = 100;

const ANY = { key: 0, modifiers: 0x8000 } as const;
// By their place, which is the same on every keyboard.
const ESCAPE = 9;
const ENTERS = [36, 104];
const F1 = 67;
const MODIFIER_KEYS: ReadonlySet<number> = new Set([37, 50, 62, 64, 66, 77, 92, 105, 108, 133, 134, 203]);

/** Each state of the locks is a grab of its own. */
const inAllLocks = ({ key, modifiers }: KeyGrab): KeyGrab[] =>
  [0, CAPS_LOCK, NUM_LOCK, CAPS_LOCK | NUM_LOCK].map((locks) => ({ key, modifiers: modifiers | locks }));
const COMMANDS: readonly KeyGrab[] = [
  ...[0, SHIFT, ALT, SHIFT | ALT].flatMap((modifiers) => inAllLocks({ key: 0, modifiers: CONTROL | modifiers })),
  ...[ESCAPE, F1, ...ENTERS].map((key) => ({ key, modifiers: ANY.modifiers })),
];
const mayCommand = ({ key, modifiers }: GrabbedKey) =>
  !MODIFIER_KEYS.has(key) && ((modifiers & CONTROL) !== 0 || key === ESCAPE || key === F1 || ENTERS.includes(key));
const isText = (key: GrabbedKey) => !MODIFIER_KEYS.has(key.key) && !mayCommand(key);

const COMMAND_NAMES = ['Escape', 'F1', 'Enter'];
const MODIFIER_BITS: Readonly<Record<string, number>> = { shift: SHIFT, control: CONTROL, alt: ALT, meta: META };
const MODIFIER_NAMES = ['Control', 'Shift', 'Alt', 'Meta'];
const mayHaveCommanded = ({ key, hasControl }: ToldKey) =>
  COMMAND_NAMES.includes(key) || (hasControl && !MODIFIER_NAMES.includes(key));

export function createKeyHold({ keys, input, onHidingKey, report }: KeyHoldDeps) {
  const holds = new Set<{ isForText: boolean }>();
  let window: XWindow | null = null;
  let hasFocus = true;
  /** File choosers and the like: windows of their own in front of ours. */
  let dialogs: readonly XWindow[] = [];
  let symbols: KeySymbols = new Map();
  let hidingRules: readonly WireKeyRule[] = [];
  let hidingKeys: readonly KeyGrab[] = [];
  /** The display stands still at this key. */
  let waiting: GrabbedKey | null = null;
  // The page has yet to tell of them.
  let endCommand = () => {};
  let endClick = () => {};
  let noteFocused = () => {};
  let dropped = Promise.resolve();
  let bars: DragRegions = { drag: [], noDrag: [] };

  const mustWait = (key: GrabbedKey) => [...holds].some(({ isForText }) => !isForText || isText(key));

  const isHiding = (key: GrabbedKey) => resolveKey(nameKey(key, symbols), hidingRules).isKept;

  function grabInWindow() {
    const wanted = holds.size > 0 ? [ANY] : [...COMMANDS, ...hidingKeys];
    if (window !== null) keys.grabKeys(window, wanted).catch(report);
  }

  function grabInDialogs() {
    for (const dialog of dialogs) keys.grabKeys(dialog, hidingKeys).catch(report);
  }

  function findHidingKeys() {
    const combinations = new Set(
      hidingRules.map(({ modifiers }) => modifiers.reduce((sum, name) => sum | (MODIFIER_BITS[name] ?? 0), 0)),
    );
    hidingKeys = [...symbols.keys()]
      .flatMap((key) => [...combinations].map((modifiers) => ({ key, modifiers })))
      .filter(isHiding)
      .flatMap(inAllLocks);
    grabInWindow();
    grabInDialogs();
  }

  /**
   * For a key that was released while it waited, the display would begin to repeat it all the same: for ever, since its
   * release came first. And it would take the key's next press for one more repeat.
   */
  function endRepeats(key: GrabbedKey) {
    if (waiting === key) keys.releaseKey(key.key).catch(report);
  }

  /** A dialog will close, and what is typed now is meant for our window. */
  function holdUntilFocused() {
    const letGo = keys.holdKeyboard();
    const timer = setTimeout(letGo, INPUT_LIMIT_MS).unref();
    noteFocused = () => {
      clearTimeout(timer);
      noteFocused = () => {};
      letGo();
    };
  }

  /** Whoever hears of it hides what is shown, and gives the keyboard away. */
  function hide(key: GrabbedKey) {
    waiting = null;
    endCommand = hold(TOLD_LIMIT_MS).letGo;
    if (hasFocus) keys.takeKey(key.key).catch(report);
    else holdUntilFocused();
    onHidingKey(nameKey(key, symbols));
  }

  function take(key: GrabbedKey) {
    if (isHiding(key)) return hide(key);
    waiting = mustWait(key) ? key : null;
    if (waiting) {
      if (!MODIFIER_KEYS.has(key.key)) setTimeout(endRepeats, REPEAT_MS, key).unref();
      return;
    }
    if (mayCommand(key)) endCommand = hold(TOLD_LIMIT_MS).letGo;
    keys.replayKey().catch(report);
  }

  function hold(limitMs = HOLD_LIMIT_MS): HeldKeys {
    const facts = { isForText: false };
    const goOn = () => {
      if (waiting && !mustWait(waiting)) take(waiting); // it may be a command, too
    };
    const letGo = () => {
      clearTimeout(timer);
      if (!holds.delete(facts)) return;
      if (holds.size === 0) grabInWindow();
      goOn();
    };
    const timer = setTimeout(letGo, limitMs).unref();
    holds.add(facts);
    if (holds.size === 1) grabInWindow();
    return {
      letGo,
      letCommandsPass() {
        facts.isForText = true;
        goOn();
      },
    };
  }

  /** The letters were meant for a page that the person has left. Whoever has the keyboard now must not get them. */
  function leave(time: number): Promise<void> {
    if (waiting) dropped = keys.dropKeys(time).catch(report);
    waiting = null;
    return dropped;
  }

  /** A right click there would open a menu of the browser, whose "Reload" ends every page in the window. */
  function guardBars() {
    if (window === null) return;
    const width = Math.max(1, ...bars.drag.map((bar) => Math.ceil(bar.x + bar.width)));
    const height = Math.max(1, ...bars.drag.map((bar) => Math.ceil(bar.y + bar.height)));
    input.keepRightClicks(window, { width, height }, (place) => isDragged(bars, place)).catch(report);
  }

  return Object.freeze({
    hold: () => hold(),
    /** Clicks wait, too, and with them the whole desktop: never for long. `ready`: nothing can slip through any more. */
    holdInput(): HeldKeys & { ready: Promise<unknown> } {
      // Once the keyboard stands still at a key that follows a command, nobody else can hold it, and it must not go on.
      const held = hold();
      const ready = input.holdInput();
      const letInputGo = () => void ready.then((letGo) => letGo(), report);
      const timer = setTimeout(letInputGo, INPUT_LIMIT_MS).unref();
      return {
        ...held,
        ready,
        letGo() {
          clearTimeout(timer);
          letInputGo();
          held.letGo();
        },
      };
    },
    /** Nobody is left to say whom the keys that wait are for. */
    end: () => leave(Number.POSITIVE_INFINITY),
    /** A page has got a key, and whoever wanted to hold the keys for it does so by now. It also tells of earlier keys. */
    keyTold(key: ToldKey) {
      if (mayHaveCommanded(key)) endCommand();
    },
    clickTold: () => endClick(),
    setHidingKeys(rules: readonly WireKeyRule[]) {
      hidingRules = rules;
      findHidingKeys();
    },
    setDialogs(open: readonly XWindow[]) {
      dialogs = open;
      grabInDialogs();
    },
    /** In pixels of the screen. */
    setDragRegions(next: DragRegions) {
      bars = next;
      guardBars();
    },
    async watch(next: XWindow) {
      window = next;
      guardBars();
      await keys.watchKeys(take);
      await keys.watchSymbols((found) => {
        symbols = found;
        findHidingKeys();
      });
      await keys.watchFocus(next, (isOurs, time) => {
        hasFocus = isOurs;
        if (isOurs) noteFocused();
        else void leave(time);
      });
      await input.watchClicks(() => {
        const endEarlier = endClick;
        const { letGo } = hold(TOLD_LIMIT_MS);
        endClick = letGo;
        endEarlier(); // of a double click only the last hold is known
        input.findPointer(next).then((place) => isDragged(bars, place) && letGo(), report);
      });
    },
  });
}
