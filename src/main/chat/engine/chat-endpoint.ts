// Which chat server the engines talk to. Only a development build can be pointed elsewhere.
import { hasRepeats } from '../../../shared/base/schema-rules';
import type { ChatEndpoint } from './contract';

const CHAT_PINS_MAX = 2;
const PIN = /^[0-9a-f]{64}$/;

export type BuiltInEndpoint = { readonly url: string; readonly pins: readonly string[] };

/** Empty when they are valid. */
export function chatPinsProblem(pins: readonly string[]): string {
  if (pins.length > CHAT_PINS_MAX) return `lebih dari ${CHAT_PINS_MAX} pin`;
  const bad = pins.findIndex((pin) => !PIN.test(pin));
  if (bad >= 0) return `pin #${bad + 1} bukan SHA-256 heks huruf kecil (64 karakter)`;
  return hasRepeats(pins) ? 'pin ganda' : '';
}

export function resolveChatEndpoint(
  isPackaged: boolean,
  environment: Readonly<Record<string, string | undefined>>,
  warn: (message: string) => void,
  builtIn: BuiltInEndpoint,
): ChatEndpoint {
  const isUsable = builtIn.pins.length > 0 && chatPinsProblem(builtIn.pins) === '' && parseWsUrl(builtIn.url) !== null;
  const production = { url: builtIn.url, pins: isUsable ? builtIn.pins : [], usable: isUsable };
  const wanted = isPackaged ? '' : (environment['HV_CHAT_URL']?.trim() ?? '');
  if (wanted === '') return production;

  const url = parseWsUrl(wanted);
  if (url === null) {
    warn('HV_CHAT_URL bukan ws(s) yang sah; memakai produksi');
    return production;
  }
  const pins = (environment['HV_CHAT_PINS'] ?? '')
    .split(',')
    .map((pin) => pin.trim().toLowerCase())
    .filter((pin) => pin !== '');
  if (pins.length <= CHAT_PINS_MAX && pins.every((pin) => PIN.test(pin))) return { url, pins, usable: true };
  warn('HV_CHAT_PINS tidak sah; HV Chat dimatikan');
  return { url, pins: [], usable: false };
}

function parseWsUrl(text: string): string | null {
  const url = URL.parse(text);
  if (!url || !/^wss?:$/.test(url.protocol) || url.hostname === '') return null;
  return url.username || url.password || url.hash || text.includes('#') ? null : url.href;
}
