// What a pointer, a key or a text in the viewer's browser means for the page that is watched.
import { LIVE_VIEW_LIMITS as LIMITS } from '../../../../../shared/sharing/live-view-limits';
import type { LiveViewInputMessage } from '../../../../../shared/sharing/live-view-viewer-message';

type Box = { left: number; top: number; width: number; height: number };
export type Key = { key: string; code: string; shiftKey: boolean; ctrlKey: boolean; altKey: boolean; metaKey: boolean };
type Command = Extract<LiveViewInputMessage, { t: 'cmd' }>['n'];

/** Fractions of the picture, which lies in the middle of its box. Outside it they stop at its edge. */
export function resolvePoint(x: number, y: number, box: Box, picture: { width: number; height: number }) {
  const scale = Math.min(box.width / picture.width, box.height / picture.height);
  const across = 0.5 + (x - box.left - box.width / 2) / (picture.width * scale);
  const down = 0.5 + (y - box.top - box.height / 2) / (picture.height * scale);
  if (!Number.isFinite(across + down)) return null; // there is no picture yet
  const [insideX, insideY] = [across, down].map((fraction) => Math.max(0, Math.min(1, fraction)));
  return { x: insideX!, y: insideY!, isInside: insideX === across && insideY === down };
}

const PRESSED_THERE = /^(Enter|Backspace|Delete|Tab|Escape|Arrow(Up|Down|Left|Right)|Home|End|Page(Up|Down)| )$/;
const COMMANDS = new Map<string, Command>([
  ['a', 'selectAll'],
  ['c', 'copy'],
  ['x', 'cut'],
  ['z', 'undo'],
  ['y', 'redo'],
  ['shift z', 'redo'],
]);

/** Null leaves the key to this browser, which makes text of a letter and a paste of Ctrl+V. */
export function decideKey({ key, code, shiftKey, ctrlKey, altKey, metaKey }: Key): Command | 'press' | 'leave' | null {
  if (key === 'Escape' && shiftKey) return 'leave';
  if (PRESSED_THERE.test(key)) return 'press';
  if (!(ctrlKey || metaKey) || altKey) return null; // with Alt it is AltGr, and writes a sign
  const letter = /^[a-z]$/i.test(key) ? key : code.replace('Key', '');
  return COMMANDS.get(`${shiftKey ? 'shift ' : ''}${letter.toLowerCase()}`) ?? null;
}

/** A code point takes at most six bytes in JSON, so that many fit into one message. */
const MAX_PASTE_PIECE = 10_000;

function split(text: string, max: number) {
  const all = [...text.replaceAll('\r\n', '\n')];
  return Array.from({ length: Math.ceil(all.length / max) }, (_, at) => all.slice(at * max, (at + 1) * max).join(''));
}

export const typingOf = (text: string): LiveViewInputMessage[] =>
  split(text, LIMITS.textMaxChars).map((s) => ({ t: 'text', s }));

/** Null when it is too long: half of a text is worse than none. */
export const pastingOf = (text: string): LiveViewInputMessage[] | null =>
  [...text].length > LIMITS.pasteMaxChars
    ? null
    : split(text, MAX_PASTE_PIECE).map((s) => ({ t: 'cmd', n: 'paste', s }));
