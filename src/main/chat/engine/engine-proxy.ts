// Finds the first proxy that the engine can use in what the system answers for an address.
export type EngineProxy = {
  /** "http://host:port" or "socks5://host:port", perhaps with a login; null connects directly. */
  readonly proxy: string | null;
  /** Some entry was passed over. */
  readonly unsupported: boolean;
};

/** Nothing answers there: a proxy that cannot be used must not become a direct connection. */
export const NO_WAY = 'http://127.0.0.1:0';

const ENTRY = /^(PROXY|HTTPS|SOCKS|SOCKS4|SOCKS5|QUIC)\s+([^\s@]*@)?(\[[0-9A-F:.]+\]|[A-Z0-9.-]+)(?::(\d{1,5}))?$/i;
const USABLE = new Map([
  ['PROXY', { scheme: 'http', port: 80 }],
  ['SOCKS5', { scheme: 'socks5', port: 1_080 }],
]);

export function parseEngineProxy(answer: string | null): EngineProxy {
  let unsupported = false;
  for (const entry of (answer ?? '').split(';').map((part) => part.trim())) {
    if (entry === '') continue;
    if (entry.toUpperCase() === 'DIRECT') return { proxy: null, unsupported };
    const [, kind = '', login = '', host, given] = ENTRY.exec(entry) ?? [];
    const usable = USABLE.get(kind.toUpperCase());
    const port = given === undefined ? usable?.port : Number(given);
    if (usable && port && port <= 65_535) return { proxy: `${usable.scheme}://${login}${host}:${port}`, unsupported };
    unsupported = true;
  }
  return { proxy: unsupported ? NO_WAY : null, unsupported };
}
