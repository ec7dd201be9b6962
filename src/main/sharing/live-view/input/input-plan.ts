// From a viewer's message to what is done in the page.
import type { InjectedInput, Point, Size } from '../../../../host/api';
import { mapLiveViewCoord } from '../../../../shared/sharing/live-view-geometry';
import type { RemoteInputMessage } from './contract';
import { classifyRemoteKey, keyModifiers, type RemoteCommand } from './remote-keys';

export type MouseButton = 'left' | 'right' | 'middle';
export type PageStep =
  | { kind: 'events'; events: InjectedInput[] }
  | { kind: 'insertText'; text: string }
  | { kind: 'command'; command: 'selectAll' | 'undo' | 'redo' };
/**
 * Only the PageStep kinds turn into acts for the page. A copy has to read the page and answer the
 * viewer, and a drop ends before the queue; its reason serves to tell the cases apart.
 */
export type RemoteStep =
  | PageStep
  | { kind: 'copy'; cut: boolean }
  | { kind: 'drop'; reason: 'outside' | 'blocked_button' | 'blocked_key' | 'paste_key' | 'empty' };
/** `held` is changed in place. */
export type PlanContext = { platform: string; view: Size | null; held: Set<MouseButton> };
type Message<Kind> = Extract<RemoteInputMessage, { t: Kind }>;

/**
 * One bit for each button, so that a set folds into one number: left and middle held together give
 * 1 | 4 = 5.
 */
const BUTTON_BITS: Record<MouseButton, number> = { left: 1, right: 2, middle: 4 };
const pressedOf = (held: ReadonlySet<MouseButton>) => [...held].reduce((bits, button) => bits | BUTTON_BITS[button], 0);
const events = (...list: InjectedInput[]): RemoteStep => ({ kind: 'events', events: list });

/**
 * Null without a view, or when either coordinate maps to null. The test is against null and not
 * for truth, because 0 is a good coordinate: the left or top edge.
 */
export function mapPoint(x: number, y: number, view: Size | null): Point | null {
  const left = view && mapLiveViewCoord(x, view.width);
  const top = view && mapLiveViewCoord(y, view.height);
  return left === null || top === null ? null : { x: left, y: top };
}

/**
 * Line ends are unified before the filter, which would else drop a lone carriage return and join
 * two lines: "a\rb" becomes "a\nb". Other control characters below the space, and \x7f, are taken
 * out.
 */
export function sanitizeRemoteText(text: string, { allowTab }: { allowTab: boolean }): string {
  const isKept = (letter: string) =>
    letter === '\n' || (letter === '\t' ? allowTab : letter >= ' ' && letter !== '\x7f');
  return [...text.replace(/\r\n?/g, '\n')].filter(isKept).join('');
}

function planText(raw: string, allowTab: boolean): RemoteStep {
  const text = sanitizeRemoteText(raw, { allowTab });
  return text === '' ? { kind: 'drop', reason: 'empty' } : { kind: 'insertText', text };
}

function planCommand(command: Exclude<RemoteCommand, 'paste'>): RemoteStep {
  return command === 'copy' || command === 'cut'
    ? { kind: 'copy', cut: command === 'cut' }
    : { kind: 'command', command };
}

/**
 * Changes `held` while planning, before the step has run. The pressed buttons in an event
 * therefore follow the viewer's messages, not what the page has received so far.
 */
function planPointer(message: Message<'m' | 'w'>, { platform, view, held }: PlanContext): RemoteStep {
  const point = mapPoint(message.x, message.y, view);
  if (!point) return { kind: 'drop', reason: 'outside' };
  // Never with keys: Control would zoom.
  if (message.t === 'w') return events({ type: 'mouseWheel', ...point, deltaX: -message.dx, deltaY: -message.dy });
  const place = { ...point, modifiers: keyModifiers(message.mods) };
  if (message.a === 'move') {
    // A set keeps the order of adding, so this is the button held longest. With left and then
    // right down, the move names left and carries 1 | 2 = 3.
    const [button = 'none'] = held; // only a move that names its button selects
    return events({ type: 'mouseMove', ...place, button, pressedButtons: pressedOf(held) });
  }
  // A whole right click in one step. `held` stays as it is, since the button goes down and up
  // again within the same list.
  if (message.a === 'ctx') {
    const click = { ...place, button: 'right', clickCount: 1 } as const;
    return events(
      { type: 'mouseDown', ...click, pressedButtons: BUTTON_BITS.right },
      { type: 'mouseUp', ...click, pressedButtons: 0 },
    );
  }
  // Linux pastes there what the person at this computer has selected last, in any program.
  if (message.b === 'middle' && platform === 'linux') return { kind: 'drop', reason: 'blocked_button' };
  // Must come before `pressedOf` below: a press counts its own button and a release no longer
  // does, so a lone left click gives 1 and then 0.
  if (message.a === 'down') held.add(message.b);
  else held.delete(message.b);
  const type = message.a === 'down' ? 'mouseDown' : 'mouseUp';
  return events({ type, ...place, button: message.b, clickCount: message.c, pressedButtons: pressedOf(held) });
}

function planKey(message: Message<'k'>, platform: string): RemoteStep | null {
  const verdict = classifyRemoteKey(message, platform);
  if (verdict.action === 'block') return { kind: 'drop', reason: 'blocked_key' };
  if (verdict.action === 'command') {
    // The command was carried out when the key went down; its release has nothing left to do.
    if (message.a === 'up') return null;
    // This computer's clipboard is not the viewer's to read: a paste brings its own text.
    return verdict.command === 'paste' ? { kind: 'drop', reason: 'paste_key' } : planCommand(verdict.command);
  }
  const { key, code, char, modifiers } = verdict;
  if (message.a === 'up') return events({ type: 'keyUp', key, code, modifiers });
  const down = { type: 'keyDown', key, code, modifiers } as const;
  // The key alone types nothing, so a character follows where there is one: Enter gives keyDown
  // and then "\r", Control with Enter gives keyDown alone.
  return char === null ? events(down) : events(down, { type: 'char', key: char, code, modifiers });
}

export function planRemoteInput(message: RemoteInputMessage, context: PlanContext): RemoteStep | null {
  if (message.t === 'm' || message.t === 'w') return planPointer(message, context);
  if (message.t === 'k') return planKey(message, context.platform);
  if (message.t === 'text') return planText(message.s, false);
  // A paste keeps its tabs, typed text loses them. A paste that brings no text becomes '' and is
  // dropped as empty.
  return message.n === 'paste' ? planText(message.s ?? '', true) : planCommand(message.n);
}
