// Finds the first proxy that the engine can use in what the system answers for an address.
export type EngineProxy = {
  /** "http://host:port" or "socks5://host:port"; null connects directly. */
  readonly proxy: string | null;
  /** Some entry was passed over. */
  readonly unsupported: boolean;
};

const ENTRY = /^(PROXY|HTTPS|SOCKS|SOCKS4|SOCKS5|QUIC)\s+(\[[0-9A-F:.]+\]|[A-Z0-9.-]+)(?::(\d{1,5}))?$/i;
const USABLE = new Map([
  ['PROXY', { scheme: 'http', port: 80 }],
  ['SOCKS5', { scheme: 'socks5', port: 1_080 }],
]);

export function parseEngineProxy(answer: string | null): EngineProxy {
  let unsupported = false;
  for (const entry of (answer ?? '').split(';').map((part) => part.trim())) {
    if (entry === '') continue;
    if (entry.toUpperCase() === 'DIRECT') break;
    const [, kind = '', host, given] = ENTRY.exec(entry) ?? [];
    const usable = USABLE.get(kind.toUpperCase());
    const port = given === undefined ? usable?.port : Number(given);
    if (usable && port && port <= 65_535) return { proxy: `${usable.scheme}://${host}:${port}`, unsupported };
    unsupported = true;
  }
  return { proxy: null, unsupported };
}
