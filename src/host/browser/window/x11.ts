// The few words of the X11 protocol that no browser command covers: hiding a window without closing it, news of its
// place, pictures of the window as the screen shows it, and keeping input back. One connection, opened at the first use.
import type { Socket } from 'node:net';
import type { Point, Size } from '../../api';
import { waitAtMost } from '../../desktop/wait-at-most';
import { connectToDisplay, padded } from '../../x11-connection';

export type X11Deps = { environment: Readonly<Record<string, string | undefined>> };
export type XWindow = number;
/** Of the keys and modifiers of the display; 0 is any key, 0x8000 any modifiers. */
export type KeyGrab = { key: number; modifiers: number };
export type GrabbedKey = KeyGrab;
export type ScreenPicture = Size & { pixels: Uint8Array }; // blue, green, red, unused; rows from the top

const CREATE_WINDOW = 1;
const CONFIGURE_WINDOW = 12;
const CHANGE_SAVE_SET = 6;
const REPARENT_WINDOW = 7;
const INTERN_ATOM = 16;
const CHANGE_PROPERTY = 18;
const GET_PROPERTY = 20;
const QUERY_TREE = 15;
const CHANGE_ATTRIBUTES = 2;
const GET_ATTRIBUTES = 3;
const GET_GEOMETRY = 14;
const MAP_WINDOW = 8;
const UNMAP_WINDOW = 10;
const SEND_EVENT = 25;
const GRAB_BUTTON = 28;
const GRAB_KEYBOARD = 31;
const UNGRAB_KEYBOARD = 32;
const GRAB_KEY = 33;
const UNGRAB_KEY = 34;
const ALLOW_EVENTS = 35;
const KEY_PRESS = 2;
const KEY_RELEASE = 3;
const FAKE_INPUT = 2;
const BUTTON_PRESS = 4;
const SET_INPUT_FOCUS = 42;
const GET_INPUT_FOCUS = 43;
const GET_IMAGE = 73;
const QUERY_EXTENSION = 98;
const PROPERTY_NOTIFY = 28;
const GENERIC_EVENT = 35;
const XI_SELECT_EVENTS = 46;
const XI_QUERY_VERSION = 47;
const XI_RAW_BUTTON_PRESS = 15;
const WHEEL_BUTTONS = 4; // and all above
const CREATE_NOTIFY = 16;
const UNMAP_NOTIFY = 18;
const CONFIGURE_NOTIFY = 22;
const CLIENT_MESSAGE = 33;
const EVENT_MASK = 0x800;
const STRUCTURE_EVENTS = 0x2_0000;
const SUBSTRUCTURE_NEWS = 0x8_0000;
const SUBSTRUCTURE_EVENTS = 0x18_0000;
const PROPERTY_NEWS = 0x40_0000;
const Z_PIXMAP = 2;
const VIEWABLE = 2;
const PING_LIMIT_MS = 2_000;
const MAP_TRIES = 20;
const MAP_PAUSE_MS = 25;
const OWNER_LOOKS = 20;
const OWNER_LOOK_MS = 2;
const SIZE_HINT_WORDS = 18;
const HAS_MINIMUM_SIZE = 0x10;
const REPLY = 1;
const ERROR = 0;

type Waiting = { sequence: number; resolve(reply: Buffer): void; reject(error: Error): void };

export class X11 {
  readonly #environment: X11Deps['environment'];
  readonly #waiting: Waiting[] = [];
  readonly #atoms = new Map<string, Promise<number>>();
  readonly #moved = new Map<XWindow, () => void>();
  readonly #pings = new Map<number, () => void>();
  #isRightClickKept: ((place: Point) => boolean) | null = null;
  #lastPing = 0;
  #keyPressed: (key: GrabbedKey) => void = () => {};
  #clicked = () => {};
  #created: (window: XWindow) => void = () => {};
  #rootChanged: (property: number) => void = () => {};
  readonly #held = new Set<XWindow>();
  #socket: Promise<{ socket: Socket; root: XWindow; firstId: number }> | null = null;
  #received: Buffer = Buffer.alloc(0);
  #sequence = 0;

  constructor({ environment }: X11Deps) {
    this.#environment = environment;
  }

  /** The windows of a program that people see: only those have a type. */
  findWindows(processId: number): Promise<XWindow[]> {
    return this.#search((window) => this.#isWindowOf(window, processId));
  }

  async #isWindowOf(window: XWindow, processId: number): Promise<boolean> {
    const [owner, type] = await Promise.all([
      this.#readProperty(window, '_NET_WM_PID'),
      this.#readProperty(window, '_NET_WM_WINDOW_TYPE'),
    ]);
    return owner.length >= 4 && owner.readUInt32LE(0) === processId && type.length > 0;
  }

  /**
   * The program's next window opens behind a curtain: it draws itself there, and nobody sees it before `map`. Answers
   * that window once it is there.
   */
  async holdNextWindow(processId: number): Promise<XWindow> {
    const { root, firstId } = await this.#open();
    const curtain = firstId + 1;
    const [drawable, isUnmanaged] = [1, 0x200];
    await this.#send(request(CREATE_WINDOW, 0, [curtain, root, 0, 1 | (1 << 16), drawable << 16, 0, isUnmanaged, 1]));
    const found = new Promise<XWindow>((resolve) => {
      this.#created = async (window) => {
        if (await this.#isOwnedSoon(window, processId)) resolve(window);
      };
    });
    await this.#hearFromRoot(SUBSTRUCTURE_NEWS);
    const window = await found;
    this.#created = () => {};
    this.#held.add(window);
    await this.#send(request(CHANGE_SAVE_SET, 0, [window])); // it outlives the curtain
    await this.#putInto(curtain, window);
    await this.#hearFromRoot();
    return window;
  }

  /** The root window tells a connection only what it asked for last. */
  async #hearFromRoot(news = 0): Promise<void> {
    const { root } = await this.#open();
    await this.#send(request(CHANGE_ATTRIBUTES, 0, [root, EVENT_MASK, PROPERTY_NEWS | news]));
  }

  /** It keeps its place: its program believes to know that, and would not ask for the same one again. */
  async #putInto(parent: XWindow, window: XWindow): Promise<void> {
    const place = (await this.#ask(request(GET_GEOMETRY, 0, [window]))).readUInt32LE(12);
    await this.#send(request(REPARENT_WINDOW, 0, [window, parent, place]));
  }

  /** A new window says a moment later whose it is. */
  async #isOwnedSoon(window: XWindow, processId: number): Promise<boolean> {
    for (let looks = 0; looks < OWNER_LOOKS; looks++) {
      if (await this.#isWindowOf(window, processId).catch(() => false)) return true;
      await new Promise((resolve) => setTimeout(resolve, OWNER_LOOK_MS));
    }
    return false;
  }

  /** Tells which file choosers and the like are open in front of a window, each time when a window comes or goes. */
  async watchDialogsOf(window: XWindow, listener: (dialogs: readonly XWindow[]) => void): Promise<void> {
    const { root } = await this.#open();
    const list = '_NET_CLIENT_LIST'; // the window manager keeps it
    const atom = await this.#readAtom(list);
    this.#rootChanged = async (property) => {
      if (property !== atom) return;
      const bytes = await this.#readProperty(root, list);
      const all = Array.from({ length: bytes.length / 4 }, (_, index) => bytes.readUInt32LE(index * 4));
      const areDialogs = await Promise.all(all.map((found) => this.#isDialogOf(found, window)));
      listener(all.filter((_, index) => areDialogs[index]));
    };
    await this.#hearFromRoot();
  }

  /** Whichever program shows it. */
  async #isDialogOf(found: XWindow, window: XWindow): Promise<boolean> {
    const owner = await this.#readProperty(found, 'WM_TRANSIENT_FOR');
    return owner.length >= 4 && owner.readUInt32LE(0) === window;
  }

  /** As the person does who gives up: for the file choosers in front of a window. */
  async closeDialogsOf(window: XWindow): Promise<void> {
    const dialogs = await this.#search((found) => this.#isDialogOf(found, window));
    const [protocols, close] = await Promise.all([this.#readAtom('WM_PROTOCOLS'), this.#readAtom('WM_DELETE_WINDOW')]);
    for (const dialog of dialogs) await this.#sendEvent(dialog, 0, clientMessage(dialog, protocols, [close]));
  }

  async #search(isWanted: (window: XWindow) => Promise<boolean>): Promise<XWindow[]> {
    const { root } = await this.#open();
    const found: XWindow[] = [];
    // A window manager puts each window into a frame of its own.
    const visit = async (window: XWindow, depth: number): Promise<void> => {
      if (await isWanted(window)) found.push(window);
      else if (depth > 0) await Promise.all((await this.#listChildren(window)).map((child) => visit(child, depth - 1)));
    };
    await Promise.all((await this.#listChildren(root)).map((child) => visit(child, 2)));
    return found;
  }

  /** What the display itself draws where the window's program has not drawn yet, for example after it has grown. */
  async setBackground(window: XWindow, colour: string): Promise<void> {
    const backgroundPixel = 2;
    const pixel = Number.parseInt(`ff${colour.slice(1)}`, 16); // alpha, red, green and blue, on the screens of today
    await this.#send(request(CHANGE_ATTRIBUTES, 0, [window, backgroundPixel, pixel]));
  }

  /** The window got another place or size. */
  async onMoved(window: XWindow, listener: () => void): Promise<void> {
    this.#moved.set(window, listener);
    await this.#send(request(CHANGE_ATTRIBUTES, 0, [window, EVENT_MASK, STRUCTURE_EVENTS]));
  }

  /**
   * Right clicks for which `isKept` says yes never reach the window's program. They are caught by a window that nobody
   * sees, in the upper part of the other: the window manager has taken the clicks on that one for itself.
   */
  async keepRightClicks(window: XWindow, { width, height }: Size, isKept: (place: Point) => boolean): Promise<void> {
    const { firstId: cover } = await this.#open();
    const isNew = this.#isRightClickKept === null;
    this.#isRightClickKept = isKept;
    if (isNew) {
      const [inputOnly, right, pointerWaits, keyboardGoesOn, anyModifiers] = [2, 3, 0, 1, 0x8000];
      const grab = request(GRAB_BUTTON, 0, [cover, 0, 0, 0, right]);
      grab.writeUInt16LE(1 << 2, 8); // it asks for the press
      grab.set([pointerWaits, keyboardGoesOn], 10);
      grab.writeUInt16LE(anyModifiers, 22);
      await this.#send(request(CREATE_WINDOW, 0, [cover, window, 0, 1 | (1 << 16), inputOnly << 16, 0, 0]));
      await this.#send(grab);
      await this.#send(request(MAP_WINDOW, 0, [cover]));
    }
    const [sizeAndOrder, onTop] = [0x4c, 0];
    await this.#send(request(CONFIGURE_WINDOW, 0, [cover, sizeAndOrder, width, height, onTop]));
  }

  #takeRightClick(event: Buffer) {
    const place = { x: event.readInt16LE(24), y: event.readInt16LE(26) };
    const [goesOnWithoutIt, replayPointer, now] = [0, 2, 0];
    const mode = this.#isRightClickKept?.(place) ? goesOnWithoutIt : replayPointer;
    this.#send(request(ALLOW_EVENTS, mode, [now])).catch(() => {}); // a closed connection holds nothing
  }

  /** A window manager that has not finished taking the window away would overlook the wish, so it is repeated. */
  async map(window: XWindow): Promise<void> {
    if (this.#held.delete(window)) await this.#putInto((await this.#open()).root, window);
    for (let tries = 0; tries < MAP_TRIES; tries++) {
      await this.#send(request(MAP_WINDOW, 0, [window]));
      await new Promise((resolve) => setTimeout(resolve, MAP_PAUSE_MS));
      if (await this.isMapped(window)) return;
    }
  }

  /** The window manager then lets nobody drag it smaller. In pixels of the screen; the browser's other hints stay. */
  async setMinimumSize(window: XWindow, { width, height }: Size): Promise<void> {
    const hints = Buffer.alloc(SIZE_HINT_WORDS * 4);
    (await this.#readProperty(window, 'WM_NORMAL_HINTS')).copy(hints);
    hints.writeUInt32LE((hints.readUInt32LE(0) | HAS_MINIMUM_SIZE) >>> 0, 0);
    hints.writeUInt32LE(width, 20);
    hints.writeUInt32LE(height, 24);
    const [name, type] = await Promise.all([this.#readAtom('WM_NORMAL_HINTS'), this.#readAtom('WM_SIZE_HINTS')]);
    const head = request(CHANGE_PROPERTY, 0, [window, name, type, 32, SIZE_HINT_WORDS]);
    head.writeUInt16LE(6 + SIZE_HINT_WORDS, 2);
    await this.#send(Buffer.concat([head, hints]));
  }

  /** Raises it and gives it the keyboard, which only the window manager may do where there is one. */
  async activate(window: XWindow): Promise<void> {
    const { root } = await this.#open();
    if ((await this.#readProperty(root, '_NET_SUPPORTING_WM_CHECK')).length === 0) {
      await this.#send(request(SET_INPUT_FOCUS, 1, [window, 0]));
      return;
    }
    const byThePersonsWish = 2; // others are often refused
    const event = clientMessage(window, await this.#readAtom('_NET_ACTIVE_WINDOW'), [byThePersonsWish]);
    await this.#sendEvent(root, SUBSTRUCTURE_EVENTS, event);
  }

  /** Until the window's program has dealt with all keys and clicks that the display gave it before. */
  async waitForProgram(window: XWindow): Promise<void> {
    const [protocols, ping] = await Promise.all([this.#readAtom('WM_PROTOCOLS'), this.#readAtom('_NET_WM_PING')]);
    const id = ++this.#lastPing;
    // Programs send the question back to the root window, where a window manager would wait for it.
    await this.#hearFromRoot(SUBSTRUCTURE_NEWS);
    const answered = new Promise<void>((resolve) => this.#pings.set(id, resolve));
    await this.#sendEvent(window, 0, clientMessage(window, protocols, [ping, id, window]));
    await waitAtMost(PING_LIMIT_MS, answered);
    this.#pings.delete(id);
    if (this.#pings.size === 0) await this.#hearFromRoot();
  }

  /** Do the person's keys go to it? Without a window manager they may go to whatever lies under the pointer. */
  async hasKeyboard(window: XWindow): Promise<boolean> {
    const underPointer = 1;
    const focused = (await this.#ask(request(GET_INPUT_FOCUS, 0, []))).readUInt32LE(8);
    return focused === window || focused === underPointer;
  }

  async isMapped(window: XWindow): Promise<boolean> {
    return (await this.#ask(request(GET_ATTRIBUTES, 0, [window]))).readUInt8(26) === VIEWABLE;
  }

  async unmap(window: XWindow): Promise<void> {
    const { root } = await this.#open();
    await this.#send(request(UNMAP_WINDOW, 0, [window]));
    // Tells the window manager that the window is withdrawn, not just out of sight.
    const event = Buffer.alloc(32);
    event.writeUInt8(UNMAP_NOTIFY, 0);
    event.writeUInt32LE(root, 4);
    event.writeUInt32LE(window, 8);
    await this.#sendEvent(root, SUBSTRUCTURE_EVENTS, event);
  }

  async #sendEvent(to: XWindow, mask: number, event: Buffer): Promise<void> {
    const head = request(SEND_EVENT, 0, [to, mask]);
    head.writeUInt16LE(11, 2);
    await this.#send(Buffer.concat([head, event]));
  }

  /**
   * Keys and clicks wait in the display, and come in their order once the answer is called or this process ends.
   * Where another program has taken the keyboard nothing waits, but then no key comes to us either.
   */
  async holdInput(): Promise<() => void> {
    const { root } = await this.#open();
    const [now, frozen] = [0, 0];
    await this.#ask(request(GRAB_KEYBOARD, 0, [root, now, frozen]));
    return () => void this.#send(request(UNGRAB_KEYBOARD, 0, [now])).catch(() => {}); // a closed connection holds nothing
  }

  /** Of the keys grabbed by `grabKeys`. From each one on the whole keyboard waits for `replayKey`. */
  async watchKeys(listener: (key: GrabbedKey) => void): Promise<void> {
    await this.#open();
    this.#keyPressed = listener;
  }

  /** Every press of a mouse button, in whatever window, as the display hears of it. Nothing waits for the listener. */
  async watchClicks(listener: () => void): Promise<void> {
    const { root } = await this.#open();
    const input = await this.#findExtension('XInputExtension');
    if (input === null) return;
    const [version, allPointers, maskWords] = [2 | (2 << 16), 1, 1];
    await this.#ask(request(input, XI_QUERY_VERSION, [version]));
    this.#clicked = listener;
    await this.#send(
      request(input, XI_SELECT_EVENTS, [root, 1, allPointers | (maskWords << 16), 1 << XI_RAW_BUTTON_PRESS]),
    );
  }

  /** The display takes the key for released, whatever the person's finger does. */
  async releaseKey(key: number): Promise<void> {
    const extension = await this.#findExtension('XTEST');
    if (extension !== null)
      await this.#send(request(extension, FAKE_INPUT, [KEY_RELEASE | (key << 8), 0, 0, 0, 0, 0, 0, 0]));
  }

  /** The number that its requests begin with. Null: the display lacks it. */
  async #findExtension(name: string): Promise<number | null> {
    const text = Buffer.alloc(padded(name.length));
    text.write(name, 'latin1');
    const query = Buffer.concat([request(QUERY_EXTENSION, 0, [name.length]), text]);
    query.writeUInt16LE(query.length / 4, 2);
    const answer = await this.#ask(query);
    return answer.readUInt8(8) === 0 ? null : answer.readUInt8(9);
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
      [request(UNGRAB_KEY, anyKey, [window, anyModifiers]), ...requests].map((bytes) => this.#send(bytes)),
    );
  }

  /** The key that the keyboard waits at goes its usual way, and the next ones follow it. */
  async replayKey(): Promise<void> {
    const [replayKeyboard, now] = [5, 0];
    await this.#send(request(ALLOW_EVENTS, replayKeyboard, [now]));
  }

  async takePicture(window: XWindow): Promise<ScreenPicture> {
    const geometry = await this.#ask(request(GET_GEOMETRY, 0, [window]));
    const width = geometry.readUInt16LE(16);
    const height = geometry.readUInt16LE(18);
    const reply = await this.#ask(request(GET_IMAGE, Z_PIXMAP, [window, 0, width | (height << 16), 0xffff_ffff]));
    return { width, height, pixels: reply.subarray(32, 32 + width * height * 4) };
  }

  close() {
    this.#socket?.then(({ socket }) => socket.destroy()).catch(() => {});
    this.#socket = null;
  }

  async #listChildren(window: XWindow): Promise<XWindow[]> {
    const reply = await this.#ask(request(QUERY_TREE, 0, [window])).catch(() => null); // it may just have gone
    if (!reply) return [];
    return Array.from({ length: reply.readUInt16LE(16) }, (_, index) => reply.readUInt32LE(32 + index * 4));
  }

  async #readProperty(window: XWindow, name: string): Promise<Buffer> {
    const atom = await this.#readAtom(name);
    const reply = await this.#ask(request(GET_PROPERTY, 0, [window, atom, 0, 0, 1_024])).catch(() => null);
    if (!reply) return Buffer.alloc(0);
    return reply.subarray(32, 32 + reply.readUInt32LE(16) * (reply.readUInt8(1) / 8));
  }

  #readAtom(name: string): Promise<number> {
    const known = this.#atoms.get(name);
    if (known) return known;
    const text = Buffer.alloc(padded(name.length));
    text.write(name, 'latin1');
    const head = request(INTERN_ATOM, 0, [name.length]);
    head.writeUInt16LE(2 + text.length / 4, 2);
    const atom = this.#ask(Buffer.concat([head, text])).then((reply) => reply.readUInt32LE(8));
    this.#atoms.set(name, atom);
    return atom;
  }

  #open() {
    this.#socket ??= this.#connect();
    return this.#socket;
  }

  async #connect(): Promise<{ socket: Socket; root: XWindow; firstId: number }> {
    const { socket, root, firstId } = await connectToDisplay(this.#environment);
    this.#sequence = 0;
    socket.on('data', (chunk: Buffer) => this.#receive(chunk));
    socket.on('close', () => {
      this.#socket = null;
      this.#isRightClickKept = null;
      for (const { reject } of this.#waiting.splice(0)) reject(new Error('the X display closed the connection'));
    });
    return { socket, root, firstId };
  }

  async #send(bytes: Buffer): Promise<number> {
    const { socket } = await this.#open();
    this.#sequence = (this.#sequence + 1) & 0xffff;
    socket.write(bytes);
    return this.#sequence;
  }

  async #ask(bytes: Buffer): Promise<Buffer> {
    const sequence = await this.#send(bytes);
    return new Promise((resolve, reject) => this.#waiting.push({ sequence, resolve, reject }));
  }

  #receive(chunk: Buffer) {
    this.#received = Buffer.concat([this.#received, chunk]);
    while (this.#received.length >= 32) {
      const kind = this.#received.readUInt8(0);
      const size = kind === REPLY || kind === GENERIC_EVENT ? 32 + this.#received.readUInt32LE(4) * 4 : 32;
      if (this.#received.length < size) return;
      const message = this.#received.subarray(0, size);
      this.#received = this.#received.subarray(size);
      if (kind !== REPLY && kind !== ERROR) {
        const event = kind & 0x7f; // the rest says that the window manager has sent it
        if (event === GENERIC_EVENT && message.readUInt32LE(16) < WHEEL_BUTTONS) this.#clicked();
        if (event === KEY_PRESS) {
          this.#keyPressed({ key: message.readUInt8(1), modifiers: message.readUInt16LE(28) });
        }
        if (event === BUTTON_PRESS) this.#takeRightClick(message);
        if (event === PROPERTY_NOTIFY) this.#rootChanged(message.readUInt32LE(8));
        if (event === CREATE_NOTIFY) this.#created(message.readUInt32LE(8));
        if (event === CONFIGURE_NOTIFY) this.#moved.get(message.readUInt32LE(4))?.();
        if (event === CLIENT_MESSAGE) this.#pings.get(message.readUInt32LE(16))?.();
        continue;
      }
      const index = this.#waiting.findIndex(({ sequence }) => sequence === message.readUInt16LE(2));
      const [waiting] = index < 0 ? [] : this.#waiting.splice(index, 1);
      if (kind === REPLY) waiting?.resolve(message);
      else waiting?.reject(new Error(`X error ${message.readUInt8(1)}`));
    }
  }
}

function clientMessage(window: XWindow, type: number, words: readonly number[]): Buffer {
  const event = Buffer.alloc(32);
  event.writeUInt8(CLIENT_MESSAGE, 0);
  event.writeUInt8(32, 1); // bits of each word that follows
  for (const [index, word] of [window, type, ...words].entries()) event.writeUInt32LE(word, 4 + index * 4);
  return event;
}

function request(code: number, detail: number, words: readonly number[]): Buffer {
  const bytes = Buffer.alloc(4 + words.length * 4);
  bytes.writeUInt8(code, 0);
  bytes.writeUInt8(detail, 1);
  bytes.writeUInt16LE(1 + words.length, 2);
  for (const [index, word] of words.entries()) bytes.writeUInt32LE(word >>> 0, 4 + index * 4);
  return bytes;
}
