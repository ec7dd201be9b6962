// Decides whether a key combination may work in every application. Without a strong modifier it would take a key away
// from whoever types.
const STRONG_MODIFIERS = new Set(
  'command cmd control ctrl commandorcontrol cmdorctrl alt option altgr super meta'.split(' '),
);
const NAMED_KEYS = new Set(
  [
    'plus space tab capslock numlock scrolllock backspace delete insert return enter up down left right home end',
    'pageup pagedown escape esc volumeup volumedown volumemute medianexttrack mediaprevioustrack mediastop',
    'mediaplaypause printscreen num0 num1 num2 num3 num4 num5 num6 num7 num8 num9 numdec numadd numsub nummult numdiv',
  ]
    .join(' ')
    .split(' '),
);
const FUNCTION_KEY = /^f(?:[1-9]|1\d|2[0-4])$/;

export function checkAccelerator(text: string): 'ok' | 'invalid' | 'no_modifier' {
  const parts = text.split('+').map((part) => part.trim().toLowerCase());
  const isModifier = (part: string) => part === 'shift' || STRONG_MODIFIERS.has(part);
  const modifiers = parts.filter(isModifier);
  const [key, ...others] = parts.filter((part) => !isModifier(part));
  if (!key || others.length > 0 || new Set(modifiers).size < modifiers.length) return 'invalid';
  if (FUNCTION_KEY.test(key)) return 'ok';
  if (!NAMED_KEYS.has(key) && !/^[!-~]$/.test(key)) return 'invalid';
  return modifiers.some((part) => STRONG_MODIFIERS.has(part)) ? 'ok' : 'no_modifier';
}
