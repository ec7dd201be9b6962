// Reads the system's answer to "which proxy for this address?".
export type ProxyServer = {
  readonly kind: 'proxy';
  readonly host: string;
  readonly port: number;
  readonly secure: boolean;
};
export type ProxyRule =
  ProxyServer | { readonly kind: 'direct' } | { readonly kind: 'unsupported'; readonly scheme: string };

const ENTRY = /^(PROXY|HTTPS|SOCKS[45]?|QUIC)\s+(?:\[([0-9a-f:.]+)\]|([^\s:]+))(?::(\d{1,5}))?$/i;

/** Only the first entry counts. */
export function parseProxyResult(text: string): ProxyRule {
  const entry = text.split(';')[0]!.trim();
  if (/^(?:DIRECT)?$/i.test(entry)) return { kind: 'direct' };
  const match = ENTRY.exec(entry);
  if (!match) return { kind: 'unsupported', scheme: entry.split(/\s/)[0]!.slice(0, 16) };

  const scheme = match[1]!.toUpperCase();
  const secure = scheme === 'HTTPS';
  const port = match[4] === undefined ? (secure ? 443 : 80) : Number(match[4]);
  if ((scheme !== 'PROXY' && !secure) || port < 1 || port > 65_535) return { kind: 'unsupported', scheme };
  return { kind: 'proxy', host: match[2] ?? match[3]!, port, secure };
}
