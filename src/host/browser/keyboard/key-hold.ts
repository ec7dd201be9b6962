// Keeps back what the person types while the focus is on its way. A click and a key that may command something are seen
// at the display before the browser gets them, so that not even the next letter can come too early.
import type { HeldKeys } from '../../api';
import type { ReportError } from '../../events';
import type { XWindow } from '../../x11-link';
import { type DragRegions, isDragged } from '../window/drag-regions';
import type { GrabbedKey, KeyGrab, X11Keys } from './x11-keys';

/** `display` is a connection that nobody else uses: the display counts grabs by connection. */
export type KeyHoldDeps = {
  display: Pick<X11Keys, 'watchKeys' | 'watchClicks' | 'findPointer' | 'grabKeys' | 'replayKey' | 'releaseKey'>;
  report: ReportError;
};

/** As a page names it. */
export type ToldKey = { key: string; hasControl: boolean };

/** A keyboard must never stay dead, whoever forgets it. */
const HOLD_LIMIT_MS = 4_000;
/** For the page to say that it has a command or a click: the browser itself may have taken it, or another window. */
const TOLD_LIMIT_MS = 1_000;
/** No keyboard begins to repeat a key so soon. */
const REPEAT_MS = 100;

const [SHIFT, CAPS_LOCK, CONTROL, ALT, NUM_LOCK] = [1, 2, 4, 8, 16];
const ANY = { key: 0, modifiers: 0x8000 } as const;
// By their place, which is the same on every keyboard.
const ESCAPE = 9;
const ENTERS = [36, 104];
const F1 = 67;
const MODIFIER_KEYS: ReadonlySet<number> = new Set([37, 50, 62, 64, 66, 77, 92, 105, 108, 133, 134, 203]);

const WITH_CONTROL: readonly KeyGrab[] = [0, SHIFT, ALT, SHIFT | ALT].flatMap((modifiers) =>
  [0, CAPS_LOCK, NUM_LOCK, CAPS_LOCK | NUM_LOCK].map((locks) => ({ key: 0, modifiers: CONTROL | modifiers | locks })),
);
const COMMANDS: readonly KeyGrab[] = [
  ...WITH_CONTROL,
  ...[ESCAPE, F1, ...ENTERS].map((key) => ({ key, modifiers: ANY.modifiers })),
];
const mayCommand = ({ key, modifiers }: GrabbedKey) =>
  !MODIFIER_KEYS.has(key) && ((modifiers & CONTROL) !== 0 || key === ESCAPE || key === F1 || ENTERS.includes(key));
const isText = (key: GrabbedKey) => !MODIFIER_KEYS.has(key.key) && !mayCommand(key);

const COMMAND_NAMES = ['Escape', 'F1', 'Enter'];
const MODIFIER_NAMES = ['Control', 'Shift', 'Alt', 'Meta'];
const mayHaveCommanded = ({ key, hasControl }: ToldKey) =>
  COMMAND_NAMES.includes(key) || (hasControl && !MODIFIER_NAMES.includes(key));

export function createKeyHold({ display, report }: KeyHoldDeps) {
  const holds = new Set<{ isForText: boolean }>();
  let window: XWindow | null = null;
  /** The display stands still at this key. */
  let waiting: GrabbedKey | null = null;
  // The page has yet to tell of them.
  let endCommand = () => {};
  let endClick = () => {};
  let bars: DragRegions = { drag: [], noDrag: [] };

  const mustWait = (key: GrabbedKey) => [...holds].some(({ isForText }) => !isForText || isText(key));

  function grab(keys: readonly KeyGrab[]) {
    if (window !== null) display.grabKeys(window, keys).catch(report);
  }

  /**
   * For a key that was released while it waited, the display would begin to repeat it all the same: for ever, since its
   * release came first. And it would take the key's next press for one more repeat.
   */
  function endRepeats(key: GrabbedKey) {
    if (waiting === key) display.releaseKey(key.key).catch(report);
  }

  function take(key: GrabbedKey) {
    waiting = mustWait(key) ? key : null;
    if (waiting) {
      if (!MODIFIER_KEYS.has(key.key)) setTimeout(endRepeats, REPEAT_MS, key).unref();
      return;
    }
    if (mayCommand(key)) endCommand = hold(TOLD_LIMIT_MS).letGo;
    display.replayKey().catch(report);
  }

  function hold(limitMs = HOLD_LIMIT_MS): HeldKeys {
    const facts = { isForText: false };
    const goOn = () => {
      if (waiting && !mustWait(waiting)) take(waiting); // it may be a command, too
    };
    const letGo = () => {
      clearTimeout(timer);
      if (!holds.delete(facts)) return;
      if (holds.size === 0) grab(COMMANDS);
      goOn();
    };
    const timer = setTimeout(letGo, limitMs).unref();
    if (holds.size === 0) grab([ANY]);
    holds.add(facts);
    return {
      letGo,
      letCommandsPass() {
        facts.isForText = true;
        goOn();
      },
    };
  }

  return Object.freeze({
    hold: () => hold(),
    /** A page has got a key, and whoever wanted to hold the keys for it does so by now. It also tells of earlier keys. */
    keyTold(key: ToldKey) {
      if (mayHaveCommanded(key)) endCommand();
    },
    clickTold: () => endClick(),
    /** In pixels of the screen. */
    setDragRegions(next: DragRegions) {
      bars = next;
    },
    async watch(next: XWindow) {
      window = next;
      await display.watchKeys(take);
      await display.watchClicks(() => {
        const endEarlier = endClick;
        const { letGo } = hold(TOLD_LIMIT_MS);
        endClick = letGo;
        endEarlier(); // of a double click only the last hold is known
        display.findPointer(next).then((place) => isDragged(bars, place) && letGo(), report);
      });
      grab(COMMANDS);
    },
  });
}
