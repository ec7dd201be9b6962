// Input that the core puts into a page. The browser treats it as the person's own, so the host remembers what it sent.
import type { EditCommand, InjectedInput, InputType, Modifier } from '../../api';
import { nameCommand } from '../../in-page/key-rules';
import type { StrayPlace } from '../../in-page/shell-views';
import type { ProtocolTarget } from '../protocol/protocol';
import { gone } from './main-target';
import { createStrayClicks } from './stray-clicks';

const MODIFIER_BITS: Record<Modifier, number> = { alt: 1, control: 2, meta: 4, shift: 8 };
const ECHO_MS = 1_000; // a page reports an injected event as it takes it, a wheel's now and then later
// biome-ignore format: a table
const NAMED_KEYS: Record<string, number> = {
  Backspace: 8, Tab: 9, Enter: 13, Escape: 27, PageUp: 33, PageDown: 34, End: 35, Home: 36,
  ArrowLeft: 37, ArrowUp: 38, ArrowRight: 39, ArrowDown: 40, Insert: 45, Delete: 46, ' ': 32,
};
const MOUSE_TYPES = { mouseMove: 'mouseMoved', mouseDown: 'mousePressed', mouseUp: 'mouseReleased' } as const;
/** In the browser's order. */
const BUTTONS = [
  ['left', 1],
  ['middle', 4],
  ['right', 2],
] as const;
const EDIT_NAMES: Partial<Record<EditCommand, string>> = { delete: 'deleteForward' };

export type PageInput = ReturnType<typeof createPageInput>;

export function createPageInput({ target }: { target: () => ProtocolTarget | null }) {
  let expected: Array<{ type: InputType; command: string | null; until: number }> = [];
  let isLastInjected = false;
  let lastLocalAt: number | null = null;
  const clicks = createStrayClicks({
    press: (place) => repeat('mousePressed', place),
    release: (place) => repeat('mouseReleased', place),
  });

  function repeat(type: 'mousePressed' | 'mouseReleased', { x, y, button: number }: StrayPlace) {
    const [button, bit] = BUTTONS[number] ?? BUTTONS[0];
    const buttons = type === 'mousePressed' ? bit : 0;
    const sent = target()?.send('Input.dispatchMouseEvent', { type, x, y, button, buttons, clickCount: 1 });
    sent?.catch(() => {}); // the page has gone
  }

  /** However long a busy page needs for it, the event stays ours. */
  async function sendExpected(type: InputType, sent: Promise<unknown>, command: string | null = null): Promise<void> {
    const event = { type, command, until: Number.POSITIVE_INFINITY };
    expected.push(event);
    try {
      await sent;
    } finally {
      event.until = performance.now() + ECHO_MS;
    }
  }

  function resolveModifiers(modifiers: readonly Modifier[] = []) {
    return modifiers.reduce((bits, modifier) => bits | MODIFIER_BITS[modifier], 0);
  }

  return Object.freeze({
    /** The page has got this. Was it sent from here? A person may press a command between the keys that are. */
    noteArrived(type: InputType, command: string | null): boolean {
      const now = performance.now();
      expected = expected.filter(({ until }) => until >= now);
      const index = expected.findIndex((event) => event.type === type && event.command === command);
      isLastInjected = index >= 0;
      if (isLastInjected) expected.splice(index, 1);
      else {
        lastLocalAt = Date.now();
        if (type === 'mouseDown') clicks.notePress();
        if (type === 'mouseUp') clicks.noteRelease();
      }
      return isLastInjected;
    },
    get isLastInjected() {
      return isLastInjected;
    },
    /** When the person did something here. */
    get lastLocalAt() {
      return lastLocalAt;
    },
    async send(event: InjectedInput, page = target()): Promise<void> {
      if (!page) throw gone();
      const modifiers = resolveModifiers(event.modifiers);
      if ('key' in event) {
        const { key, code = '' } = event;
        const text = event.type === 'char' ? key : undefined;
        const windowsVirtualKeyCode = NAMED_KEYS[key] ?? (key.length === 1 ? key.toUpperCase().charCodeAt(0) : 0);
        const type = event.type === 'keyDown' ? 'rawKeyDown' : event.type;
        const facts = { type, key, code, text, modifiers, windowsVirtualKeyCode } as const;
        const sent = page.send('Input.dispatchKeyEvent', facts);
        return sendExpected(event.type, sent, nameCommand(key, event.modifiers ?? []));
      }
      if (event.type === 'mouseWheel') {
        const { x, y, deltaX, deltaY } = event;
        // The protocol's deltas say how far the content moves, ours how far the wheel turned.
        const facts = { type: 'mouseWheel', x, y, deltaX: -deltaX, deltaY: -deltaY, modifiers } as const;
        return sendExpected('mouseWheel', page.send('Input.dispatchMouseEvent', facts));
      }
      const { x, y, button = 'none', clickCount = 0, pressedButtons: buttons } = event;
      const type = MOUSE_TYPES[event.type];
      const sent = page.send('Input.dispatchMouseEvent', { type, x, y, button, buttons, clickCount, modifiers });
      await (event.type === 'mouseMove' ? sent : sendExpected(event.type, sent));
    },
    /** The person's own, which the browser has given elsewhere. One from here is not to pass for it. */
    noteStrayMouse(half: 'strayPress' | 'strayRelease', place: StrayPlace) {
      if (expected.some(({ type }) => type === 'mouseDown')) return;
      if (half === 'strayPress') clicks.notePress(place);
      else clicks.noteRelease(place);
    },
    /** The browser gives it only to the one target: a frame of another site has its own. */
    async insertText(text: string, receiver = target()): Promise<void> {
      await receiver?.send('Input.insertText', { text });
    },
    edit(command: EditCommand): Promise<unknown> {
      const commands = [EDIT_NAMES[command] ?? command];
      return Promise.allSettled([
        target()?.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', key: '', commands }),
        target()?.send('Input.dispatchKeyEvent', { type: 'keyUp', key: '' }),
      ]);
    },
  });
}
