// The way that a configuration script names for an address. One that was named but cannot be had, and any that fails or
// hangs, lets nothing out.
import { networkInterfaces } from 'node:os';
import { createKept } from './kept';
import { DIRECT, type ProxyServer, parseProxyServer, type Way, type WayTarget } from './proxy-rules';
import type { ProxyScript } from './proxy-script';

export type ScriptedProxyDeps = {
  /** Throws when the script cannot be had. Null: none was named, and this network has none. */
  load: (address: string) => Promise<ProxyScript | null>;
  now: () => number;
  /** Changes when the computer comes into another network. */
  network?: () => string;
};

const KEEP_MS = 10 * 60_000;
/** Many a network answers to any name, but not with a script: who named none has none, unless a true one comes. */
const SEARCH = Object.freeze({ otherwise: null, againMs: 60_000 });
const REST_MS = 5 * 60_000;
const FAILED: Way = Object.freeze({ kind: 'refuse', reason: 'ERR_PAC_SCRIPT_FAILED' });
const SCHEMES: Record<string, string> = {
  PROXY: 'http',
  HTTP: 'http',
  HTTPS: 'https',
  SOCKS: 'socks5',
  SOCKS5: 'socks5',
};

export function createScriptedProxy({ load, now, network = ownAddresses }: ScriptedProxyDeps) {
  let knownNetwork = '';
  const downAt = new Map<string, number>();
  let script: { address: string; read: () => Promise<ProxyScript | null> } | null = null;

  function choose(ways: readonly Way[]): Way {
    const isUp = (way: Way) => {
      const restedMs = way.kind === 'proxy' ? now() - (downAt.get(keyOf(way)) ?? Number.NEGATIVE_INFINITY) : REST_MS;
      return restedMs >= REST_MS || restedMs < 0; // the clock was set back
    };
    const [first = ways[0], ...standIns] = ways.filter(isUp);
    if (!first) return FAILED;
    return first.kind === 'proxy' ? { ...first, hasStandIn: standIns.length > 0 } : first;
  }

  /** Elsewhere, other proxies can be reached, and a search may find another script. One with a name stays the same. */
  function lookAround() {
    const here = network();
    if (here === knownNetwork) return;
    knownNetwork = here;
    downAt.clear();
    if (script?.address === '') script = null;
  }

  return Object.freeze({
    async decide(address: string, target: WayTarget): Promise<Way> {
      lookAround();
      if (script?.address !== address) {
        const options = { keepMs: KEEP_MS, now, ...(address === '' && SEARCH) };
        script = { address, read: createKept(() => load(address), options) };
      }
      try {
        const find = await script.read();
        return find ? choose(parseScriptAnswer(await find(target))) : DIRECT;
      } catch {
        return FAILED;
      }
    },
    /** For a while, whatever else the script names for an address comes first. */
    noteDown: (server: ProxyServer) => void downAt.set(keyOf(server), now()),
  });
}

const ownAddresses = () =>
  Object.values(networkInterfaces())
    .flatMap((addresses = []) => addresses.map(({ address }) => address))
    .join();

const keyOf = ({ scheme, host, port }: ProxyServer) => `${scheme}://${host}:${port}`;

/** In the script's order, without what is not understood. */
export function parseScriptAnswer(text: string): Way[] {
  if (text.trim() === '') return [DIRECT];
  return text.split(';').flatMap((entry): Way[] => {
    const [keyword = '', server = ''] = entry.trim().split(/\s+/);
    if (/^direct$/i.test(keyword)) return [DIRECT];
    const scheme = SCHEMES[keyword.toUpperCase()];
    try {
      return scheme ? [{ kind: 'proxy', ...parseProxyServer(`${scheme}://${server}`) }] : [];
    } catch {
      return [];
    }
  });
}
