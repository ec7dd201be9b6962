// The desktop's keyboard and mouse as key-hold.ts needs them: keys that wait at the display, and news of clicks.
import type { Point } from '../../api';
import { request, X11Link, type X11LinkDeps, type XWindow } from '../../x11-link';

/** Of the keys and modifiers of the display; 0 is any key, 0x8000 any modifiers. */
export type KeyGrab = { key: number; modifiers: number };
export type GrabbedKey = KeyGrab;

const GRAB_KEY = 33;
const UNGRAB_KEY = 34;
const ALLOW_EVENTS = 35;
const QUERY_POINTER = 38;
const KEY_PRESS = 2;
const KEY_RELEASE = 3;
const FAKE_INPUT = 2;
const GENERIC_EVENT = 35;
const XI_SELECT_EVENTS = 46;
const XI_QUERY_VERSION = 47;
const XI_RAW_BUTTON_PRESS = 15;
const WHEEL_BUTTONS = 4; // and all above

export class X11Keys {
  readonly #link: X11Link;

  constructor(deps: X11LinkDeps) {
    this.#link = new X11Link(deps);
  }

  /** Of the keys grabbed by `grabKeys`. From each one on the whole keyboard waits for `replayKey`. */
  async watchKeys(listener: (key: GrabbedKey) => void): Promise<void> {
    await this.#link.open();
    this.#link.on(KEY_PRESS, (event) => listener({ key: event.readUInt8(1), modifiers: event.readUInt16LE(28) }));
  }

  /** Every press of a mouse button, in whatever window, as the display hears of it. Nothing waits for the listener. */
  async watchClicks(listener: () => void): Promise<void> {
    const { root } = await this.#link.open();
    const input = await this.#link.findExtension('XInputExtension');
    if (input === null) return;
    const [version, allPointers, maskWords] = [2 | (2 << 16), 1, 1];
    await this.#link.ask(request(input, XI_QUERY_VERSION, [version]));
    this.#link.on(GENERIC_EVENT, (event) => {
      if (event.readUInt32LE(16) < WHEEL_BUTTONS) listener();
    });
    await this.#link.send(
      request(input, XI_SELECT_EVENTS, [root, 1, allPointers | (maskWords << 16), 1 << XI_RAW_BUTTON_PRESS]),
    );
  }

  /** Where in the window it is. */
  async findPointer(window: XWindow): Promise<Point> {
    const answer = await this.#link.ask(request(QUERY_POINTER, 0, [window]));
    return { x: answer.readInt16LE(20), y: answer.readInt16LE(22) };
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

  /** The key that the keyboard waits at goes its usual way, and the next ones follow it. */
  async replayKey(): Promise<void> {
    const [replayKeyboard, now] = [5, 0];
    await this.#link.send(request(ALLOW_EVENTS, replayKeyboard, [now]));
  }
}
