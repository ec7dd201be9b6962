// Key combinations as texts, such as "CommandOrControl+Shift+Space".
import type { KeyFacts, Modifier } from '../api';

export type Accelerator = { modifiers: ReadonlySet<Modifier>; key: string }; // the key in lower case, as one of the names below

const MODIFIERS: Readonly<Record<string, Modifier>> = {
  command: 'meta',
  cmd: 'meta',
  super: 'meta',
  meta: 'meta',
  control: 'control',
  ctrl: 'control',
  commandorcontrol: 'control',
  cmdorctrl: 'control',
  alt: 'alt',
  option: 'alt',
  altgr: 'alt',
  shift: 'shift',
};

/** The number that X11 knows the key by, and the name that pages know it by where that is another one. */
const NAMED_KEYS: Readonly<Record<string, readonly [symbol: number, pageName?: string]>> = {
  plus: [0x2b, '+'],
  space: [0x20, ' '],
  tab: [0xff09],
  capslock: [0xffe5],
  numlock: [0xff7f],
  scrolllock: [0xff14],
  backspace: [0xff08],
  delete: [0xffff],
  insert: [0xff63],
  return: [0xff0d, 'enter'],
  enter: [0xff0d],
  up: [0xff52, 'arrowup'],
  down: [0xff54, 'arrowdown'],
  left: [0xff51, 'arrowleft'],
  right: [0xff53, 'arrowright'],
  home: [0xff50],
  end: [0xff57],
  pageup: [0xff55],
  pagedown: [0xff56],
  escape: [0xff1b],
  esc: [0xff1b, 'escape'],
  volumeup: [0x1008ff13, 'audiovolumeup'],
  volumedown: [0x1008ff11, 'audiovolumedown'],
  volumemute: [0x1008ff12, 'audiovolumemute'],
  medianexttrack: [0x1008ff17, 'mediatracknext'],
  mediaprevioustrack: [0x1008ff16, 'mediatrackprevious'],
  mediastop: [0x1008ff15],
  mediaplaypause: [0x1008ff14],
  printscreen: [0xff61],
  numdec: [0xffae, '.'],
  numadd: [0xffab, '+'],
  numsub: [0xffad, '-'],
  nummult: [0xffaa, '*'],
  numdiv: [0xffaf, '/'],
  ...Object.fromEntries(Array.from({ length: 10 }, (_, digit) => [`num${digit}`, [0xffb0 + digit, String(digit)]])),
  ...Object.fromEntries(Array.from({ length: 24 }, (_, index) => [`f${index + 1}`, [0xffbe + index]])),
};

/** Throws when the text names no key, two keys, or one that does not exist. */
export function parseAccelerator(text: string): Accelerator {
  const modifiers = new Set<Modifier>();
  let key: string | null = null;
  for (const part of text.split('+')) {
    const name = part.trim().toLowerCase();
    if (Object.hasOwn(MODIFIERS, name)) modifiers.add(MODIFIERS[name]!);
    else if (key === null && (Object.hasOwn(NAMED_KEYS, name) || /^[!-~]$/.test(name))) key = name;
    else throw new Error(`"${text}" is no key combination`);
  }
  if (key === null) throw new Error(`"${text}" names no key`);
  return { modifiers, key };
}

export const keySymbol = (key: string): number => NAMED_KEYS[key]?.[0] ?? key.charCodeAt(0);

/** In lower case. Empty: no letter that Western keyboards have, and none of the keys above. */
export function pageNameOf(symbol: number): string {
  if (symbol > 0 && symbol < 0x100) return String.fromCharCode(symbol).toLowerCase();
  const [name, [, pageName = name] = []] = Object.entries(NAMED_KEYS).find(([, [known]]) => known === symbol) ?? [''];
  return pageName;
}

export function isPressed({ modifiers, key }: Accelerator, pressed: KeyFacts): boolean {
  const name = NAMED_KEYS[key]?.[1] ?? key;
  const hasSameModifiers =
    modifiers.size === pressed.modifiers.length && pressed.modifiers.every((m) => modifiers.has(m));
  // On a keyboard with another script the place of the key counts.
  const isSameKey = /^[ -~]+$/.test(pressed.key)
    ? pressed.key.toLowerCase() === name
    : pressed.code === `Key${name.toUpperCase()}`;
  return hasSameModifiers && isSameKey;
}

/** As menus show it: "Ctrl+Shift+K". */
export function describeAccelerator(text: string): string {
  const { modifiers, key } = parseAccelerator(text);
  const names = [
    modifiers.has('meta') && 'Super',
    modifiers.has('control') && 'Ctrl',
    modifiers.has('alt') && 'Alt',
    modifiers.has('shift') && 'Shift',
    key === 'plus' ? '+' : key[0]!.toUpperCase() + key.slice(1),
  ];
  return names.filter(Boolean).join('+');
}
