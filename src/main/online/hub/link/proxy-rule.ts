// Reads the system's answer to "which proxy for this address?".
export type ProxyServer = {
  readonly kind: 'proxy' | 'socks';
  readonly host: string;
  readonly port: number;
  readonly secure: boolean;
  /** From the computer's settings. */
  readonly login?: { readonly user: string; readonly password: string };
};
export type ProxyRule =
  ProxyServer | { readonly kind: 'direct' } | { readonly kind: 'unsupported'; readonly scheme: string };

const ENTRY =
  /^(PROXY|HTTPS|SOCKS[45]?|QUIC)\s+(?:([^\s:@]*):([^\s:@]*)@)?(?:\[([0-9a-f:.]+)\]|([^\s:@]+))(?::(\d{1,5}))?$/i;
const USUAL_PORTS: Record<string, number> = { PROXY: 80, HTTPS: 443, SOCKS5: 1_080 };

/** Only the first entry counts. */
export function parseProxyResult(text: string): ProxyRule {
  const entry = text.split(';')[0]!.trim();
  if (/^(?:DIRECT)?$/i.test(entry)) return { kind: 'direct' };
  const match = ENTRY.exec(entry);
  if (!match) return { kind: 'unsupported', scheme: entry.split(/\s/)[0]!.slice(0, 16) };

  const [, word = '', user, password = '', address, name = '', digits] = match;
  const scheme = word.toUpperCase();
  const port = digits === undefined ? USUAL_PORTS[scheme] : Number(digits);
  if (!USUAL_PORTS[scheme] || !port || port > 65_535) return { kind: 'unsupported', scheme };
  const login = user && { login: { user: decodeURIComponent(user), password: decodeURIComponent(password) } };
  const kind = scheme === 'SOCKS5' ? 'socks' : 'proxy';
  return { kind, host: address ?? name, port, secure: scheme === 'HTTPS', ...login };
}
