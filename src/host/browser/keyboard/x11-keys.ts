// The desktop's keyboard as key-hold.ts needs it: keys that wait at the display, or never go any further.
import { request, X11Link, type X11LinkDeps, type XWindow } from '../../x11-link';
import { type KeySymbols, watchSymbols } from '../../x11-symbols';

/** Of the keys and modifiers of the display; 0 is any key, 0x8000 any modifiers. */
export type KeyGrab = { key: number; modifiers: number };
export type GrabbedKey = KeyGrab & { time: number };

const CHANGE_ATTRIBUTES = 2;
const GRAB_KEYBOARD = 31;
const UNGRAB_KEYBOARD = 32;
const GRAB_KEY = 33;
const UNGRAB_KEY = 34;
const ALLOW_EVENTS = 35;
const KEY_PRESS = 2;
const KEY_RELEASE = 3;
const DESTROY_NOTIFY = 17;
const MAP_NOTIFY = 19;
const EVENT_MASK = 0x800;
const SUBSTRUCTURE_NEWS = 0x8_0000;
const FAKE_INPUT = 2;
const [XI_FOCUS_IN, XI_FOCUS_OUT] = [9, 10];
/** Only somebody has taken the keyboard for a while, as we do; or the focus went to a part of the window. */
const [TAKEN, GIVEN_BACK, TO_A_PART] = [1, 2, 2];
const [STEP, REPLAY] = [4, 5];
const now = 0;

export class X11Keys {
  readonly #link: X11Link;
  /** Each event of a key that comes while we have the keyboard for ourselves. From it on the keyboard waits again. */
  #step: ((event: Buffer) => void) | null = null;
  #tell = (_press: Buffer) => {};

  constructor(deps: X11LinkDeps) {
    this.#link = new X11Link(deps);
  }

  /** Of the keys grabbed by `grabKeys`. From each one on the whole keyboard waits for `replayKey` or `takeKey`. */
  async watchKeys(listener: (key: GrabbedKey) => void): Promise<void> {
    await this.#link.open();
    this.#tell = (event) => {
      const [key, time, modifiers] = [event.readUInt8(1), event.readUInt32LE(4), event.readUInt16LE(28)];
      listener({ key, time, modifiers });
    };
    this.#link.on(KEY_RELEASE, (event) => this.#step?.(event));
    this.#link.on(KEY_PRESS, (event) => (this.#step ?? this.#tell)(event));
  }

  /** Tells when the window gets the keyboard, and when another one has got it. */
  async watchFocus(window: XWindow, listener: (hasFocus: boolean, time: number) => void): Promise<void> {
    await this.#link.onInput(window, [XI_FOCUS_IN, XI_FOCUS_OUT], (event) => {
      const [mode, detail] = [event.readUInt8(18), event.readUInt8(19)];
      if (mode === TAKEN || mode === GIVEN_BACK || detail === TO_A_PART) return;
      listener(event.readUInt16LE(8) === XI_FOCUS_IN, event.readUInt32LE(12));
    });
  }

  /**
   * Tells whether a list of the window's program is open, as that of a `<select>`, or a calendar. Each is a window beside
   * the other, which keeps the keyboard.
   */
  async watchLists(window: XWindow, listener: (isOpen: boolean) => void): Promise<void> {
    const { root, idMask } = await this.#link.open();
    const menu = await this.#link.readAtom('_NET_WM_WINDOW_TYPE_MENU');
    const open = new Set<XWindow>();
    this.#link.on(MAP_NOTIFY, async (event) => {
      const found = event.readUInt32LE(8);
      if ((found & ~idMask) !== (window & ~idMask)) return;
      const type = await this.#link.readProperty(found, '_NET_WM_WINDOW_TYPE'); // none once the window has gone
      if (type.length < 4 || type.readUInt32LE(0) !== menu) return;
      open.add(found);
      listener(true);
    });
    this.#link.on(DESTROY_NOTIFY, (event) => {
      if (open.delete(event.readUInt32LE(8))) listener(open.size > 0);
    });
    await this.#link.send(request(CHANGE_ATTRIBUTES, 0, [root, EVENT_MASK, SUBSTRUCTURE_NEWS]));
  }

  watchSymbols(listener: (symbols: KeySymbols) => void): Promise<void> {
    return watchSymbols(this.#link, listener);
  }

  /** The display takes the key for released, whatever the person's finger does. */
  async releaseKey(key: number): Promise<void> {
    const extension = await this.#link.findExtension('XTEST');
    if (extension !== null)
      await this.#link.send(request(extension, FAKE_INPUT, [KEY_RELEASE | (key << 8), 0, 0, 0, 0, 0, 0, 0]));
  }

  /** In the place of all that were grabbed before. */
  async grabKeys(window: XWindow, keys: readonly KeyGrab[]): Promise<void> {
    const [anyKey, anyModifiers, pointerGoesOn, keyboardWaits] = [0, 0x8000, 1, 0];
    const requests = keys.map(({ key, modifiers }) => {
      const grab = request(GRAB_KEY, 0, [window, 0, 0]);
      grab.writeUInt16LE(modifiers, 8);
      // A click that waits would arrive where the mouse is by then.
      grab.set([key, pointerGoesOn, keyboardWaits], 10);
      return grab;
    });
    // In one go: no key may slip through between them.
    await Promise.all(
      [request(UNGRAB_KEY, anyKey, [window, anyModifiers]), ...requests].map((bytes) => this.#link.send(bytes)),
    );
  }

  #allow(what: typeof STEP | typeof REPLAY) {
    return this.#link.send(request(ALLOW_EVENTS, what, [now]));
  }

  /** The key that the keyboard waits at goes its usual way, and the next ones follow it. */
  async replayKey(): Promise<void> {
    await this.#allow(REPLAY);
  }

  /** The key that the keyboard waits at arrives nowhere, however long the finger stays on it. The next ones go on. */
  async takeKey(taken: number): Promise<void> {
    let upAt: number | null = null; // by then the display has given the keyboard back
    this.#step = (event) => {
      const [isPress, isTaken] = [event.readUInt8(0) === KEY_PRESS, event.readUInt8(1) === taken];
      const time = event.readUInt32LE(4);
      if (isTaken && !isPress) {
        upAt = time;
        return;
      }
      // A key that is held comes again and again, each time as a release and a press in the same moment.
      const isRepeat = isTaken && (upAt === null || upAt === time);
      if (isPress && !isRepeat) this.#step = null;
      if (isPress && !isRepeat && upAt !== null) return this.#tell(event);
      this.#allow(isPress && !isRepeat ? REPLAY : STEP).catch(() => {}); // a closed connection holds nothing
      upAt = null;
    };
    await this.#allow(STEP);
  }

  /** Keys wait in all programs until the answer is called. The key that the keyboard waits at arrives nowhere. */
  holdKeyboard(): () => void {
    const held = this.#takeKeyboard();
    return () => void held.then(() => this.#giveBack()).catch(() => {}); // a closed connection holds nothing
  }

  /** In the place of the grab by which the keyboard waits, and longer than until that key's release. */
  async #takeKeyboard(): Promise<void> {
    const { root } = await this.#link.open();
    const [pointerGoesOn, keyboardWaits] = [1, 0];
    await this.#link.ask(request(GRAB_KEYBOARD, 0, [root, now, pointerGoesOn | (keyboardWaits << 8)]));
  }

  #giveBack() {
    return this.#link.send(request(UNGRAB_KEYBOARD, 0, [now]));
  }

  /**
   * What the keyboard waits at, and all that was typed after it until `time`, arrives nowhere. What is younger goes to
   * whoever has the focus, and waits again if it is grabbed there.
   */
  async dropKeys(time: number): Promise<void> {
    let next: Buffer | null = null;
    this.#step = (event) => {
      next = event;
    };
    const isYoung = (event: Buffer | null) => event?.readUInt8(0) === KEY_PRESS && event.readUInt32LE(4) > time;
    try {
      await this.#takeKeyboard();
      do {
        next = null;
        await this.#allow(STEP);
        await this.#link.finish();
      } while (next && !isYoung(next));
      this.#step = null; // a grabbed key among the rest is told as usual
      if (next) await this.#allow(REPLAY);
      else await this.#giveBack();
    } finally {
      this.#step = null;
    }
  }
}
