// The desktop's keyboard as key-hold.ts needs it: keys that wait at the display, or never go any further.
import { request, X11Link, type X11LinkDeps, type XWindow } from '../../x11-link';

/** Of the keys and modifiers of the display; 0 is any key, 0x8000 any modifiers. */
export type KeyGrab = { key: number; modifiers: number };
export type GrabbedKey = KeyGrab;

const GRAB_KEYBOARD = 31;
const UNGRAB_KEYBOARD = 32;
const GRAB_KEY = 33;
const UNGRAB_KEY = 34;
const ALLOW_EVENTS = 35;
const GET_INPUT_FOCUS = 43; // the cheapest question: its answer means that all before it is done
const KEY_PRESS = 2;
const KEY_RELEASE = 3;
const FAKE_INPUT = 2;
const XI_FOCUS_OUT = 10;
/** Only somebody has taken the keyboard for a while, as we do; or the focus went to a part of the window. */
const [TAKEN, GIVEN_BACK, TO_A_PART] = [1, 2, 2];
const [STEP, REPLAY] = [4, 5];
const now = 0;

export class X11Keys {
  readonly #link: X11Link;
  /** Each event of a key that comes while we have the keyboard for ourselves. From it on the keyboard waits again. */
  #step: ((event: Buffer) => void) | null = null;

  constructor(deps: X11LinkDeps) {
    this.#link = new X11Link(deps);
  }

  /** Of the keys grabbed by `grabKeys`. From each one on the whole keyboard waits for `replayKey` or `takeKey`. */
  async watchKeys(listener: (key: GrabbedKey) => void): Promise<void> {
    await this.#link.open();
    this.#link.on(KEY_RELEASE, (event) => this.#step?.(event));
    this.#link.on(KEY_PRESS, (event) => {
      if (this.#step) this.#step(event);
      else listener({ key: event.readUInt8(1), modifiers: event.readUInt16LE(28) });
    });
  }

  /** Tells when another window has got the keyboard. */
  async watchLeaving(window: XWindow, listener: (time: number) => void): Promise<void> {
    await this.#link.onInput(window, XI_FOCUS_OUT, (event) => {
      const [mode, detail] = [event.readUInt8(18), event.readUInt8(19)];
      if (mode !== TAKEN && mode !== GIVEN_BACK && detail !== TO_A_PART) listener(event.readUInt32LE(12));
    });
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

  /**
   * What the keyboard waits at, and all that was typed after it until `time`, arrives nowhere. What is younger goes to
   * whoever has the focus.
   */
  async dropKeys(window: XWindow, time: number): Promise<void> {
    const [pointerGoesOn, keyboardWaits] = [1, 0];
    let next: Buffer | null = null;
    this.#step = (event) => {
      next = event;
    };
    const isYoung = (event: Buffer | null) => event?.readUInt8(0) === KEY_PRESS && event.readUInt32LE(4) > time;
    try {
      // It takes the place of the grab by which the keyboard waits, and does not end with that key's release.
      await this.#link.ask(request(GRAB_KEYBOARD, 0, [window, now, pointerGoesOn | (keyboardWaits << 8)]));
      do {
        next = null;
        await this.#allow(STEP);
        await this.#link.ask(request(GET_INPUT_FOCUS, 0, []));
      } while (next && !isYoung(next));
      if (next) await this.#allow(REPLAY);
      else await this.#link.send(request(UNGRAB_KEYBOARD, 0, [now]));
    } finally {
      this.#step = null;
    }
  }
}
