// Learns whether a server is a proxy of the expected kind that takes our login. Nothing is fetched through it.
import { connect, isIP } from 'node:net';
import type { NameLookup } from '../../../../host/api';
import { systemTimers } from '../../../base/timing/timers';
import { classifyNodeError } from '../errors/classify-errors';
import { type NetworkError, type NetworkVerdict, networkError } from '../errors/network-error';
import type { ProxyAddress } from '../profiles/proxy-config';
import type { EndpointSpec } from './endpoint-spec';
import { basicToken, type ProxyAuth } from './local-proxy';
import { hasNetworkTo } from './network-to';

export type ProbeTarget = ProxyAddress & { readonly username: string | null; readonly password: string | null };
export type ProbeResult = NetworkVerdict;

/** No proxy can reach it, so any answer but "log in first" proves one that works. */
const PROBE_CONNECT_TARGET = 'hv-probe.invalid:443';
const MAX_REPLY_BYTES = 4_096;

const WORKS: ProbeResult = Object.freeze({ ok: true });
const failed = (error: NetworkError): ProbeResult => Object.freeze({ ok: false, error });
const REFUSED = failed(networkError('auth'));
const OFFLINE = failed(networkError('unreachable', 'net.offline'));
const NOT_HTTP = failed(networkError('unreachable', 'net.notHttp'));
const NOT_SOCKS = failed(networkError('unreachable', 'net.notSocks'));

/** The first words of one protocol. `received` is always all that has come so far. */
type Talk = {
  begin(): void;
  hear(received: Buffer): ProbeResult | null;
  onClose(received: Buffer): ProbeResult;
  nonsense: ProbeResult;
};
type Send = (bytes: string | Uint8Array) => void;

/** Null for a tunnel: it has no proxy to ask. */
export function probeTargetFor(spec: EndpointSpec): ProbeTarget | null {
  if (spec.kind === 'sidecar') return null;
  return { ...spec.proxy, username: spec.auth?.username ?? null, password: spec.auth?.password ?? null };
}

/** Never fails. Of an HTTPS proxy only the open port is checked. */
export async function probeProxy(target: ProbeTarget, timeoutMs = 8_000, lookup?: NameLookup): Promise<ProbeResult> {
  const addresses = isIP(target.host) ? [target.host] : [];
  const result = await talkTo(target, timeoutMs, lookup, addresses);
  if (result.ok || addresses.length === 0) return result;
  const networks = await Promise.all(addresses.map(hasNetworkTo));
  return networks.includes(true) ? result : OFFLINE;
}

/** Adds the `addresses` that the proxy's name is found to have. */
function talkTo(target: ProbeTarget, timeoutMs: number, lookup: NameLookup | undefined, addresses: string[]) {
  const { scheme, host, port, username, password } = target;
  return new Promise<ProbeResult>((resolve) => {
    const socket = connect({ host, port, lookup, noDelay: true });
    const cancelLimit = systemTimers.after(timeoutMs, () =>
      end(failed(networkError(addresses.length > 0 ? 'timeout' : 'dns'))),
    );
    function end(result: ProbeResult) {
      cancelLimit();
      socket.destroy();
      resolve(result);
    }

    socket.on('lookup', (error, address) => error || addresses.push(address));
    socket.on('error', (error) => end(failed(classifyNodeError(error))));
    socket.once('connect', () => {
      if (scheme === 'https') return end(WORKS);
      const auth = username ? { username, password: password ?? '' } : null;
      const talk = (scheme === 'http' ? httpTalk : socksTalk)(auth, (bytes) => socket.write(bytes));
      let received = Buffer.alloc(0);
      socket.on('data', (part) => {
        received = Buffer.concat([received, part]);
        // A proxy may send a whole page with its refusal; what it has said before that counts.
        const result = talk.hear(received.subarray(0, MAX_REPLY_BYTES));
        if (result || received.length > MAX_REPLY_BYTES) end(result ?? talk.nonsense);
      });
      socket.on('close', () => end(talk.onClose(received)));
      talk.begin();
    });
  });
}

function httpTalk(auth: ProxyAuth | null, send: Send): Talk {
  const login = auth ? `Proxy-Authorization: Basic ${basicToken(auth)}\r\n` : '';
  return {
    begin: () => send(`CONNECT ${PROBE_CONNECT_TARGET} HTTP/1.1\r\nHost: ${PROBE_CONNECT_TARGET}\r\n${login}\r\n`),
    hear: (received) => (received.includes('\r\n') ? statusVerdict(received.toString('latin1')) : null),
    onClose: httpVerdictOnClose,
    nonsense: NOT_HTTP,
  };
}

function statusVerdict(text: string): ProbeResult {
  const status = /^HTTP\/1\.[01] (\d{3})/.exec(text)?.[1];
  if (!status) return NOT_HTTP;
  return status === '407' ? REFUSED : WORKS;
}

/** Some proxies just hang up on a name that they cannot find. */
function httpVerdictOnClose(received: Buffer): ProbeResult {
  const text = received.toString('latin1', 0, 64);
  return statusVerdict(text + 'HTTP/1.1 000'.slice(text.length));
}

// RFC 1928 and 1929.
function socksTalk(auth: ProxyAuth | null, send: Send): Talk {
  const withLength = (text: string) => [Buffer.byteLength(text), ...Buffer.from(text)];
  let isLoggingIn = false;
  return {
    begin: () => send(auth ? Uint8Array.of(5, 2, 0, 2) : Uint8Array.of(5, 1, 0)),
    hear([version, method, , loginStatus]) {
      if (method === undefined) return null;
      if (version !== 5) return NOT_SOCKS;
      if (method === 0) return WORKS;
      if (!auth) return failed(networkError('auth', 'net.socksNeedsAuth'));
      if (method !== 2) return REFUSED;
      if (!isLoggingIn) send(Uint8Array.of(1, ...withLength(auth.username), ...withLength(auth.password)));
      isLoggingIn = true;
      if (loginStatus === undefined) return null;
      return loginStatus === 0 ? WORKS : REFUSED;
    },
    onClose: () => (isLoggingIn ? REFUSED : NOT_SOCKS),
    nonsense: NOT_SOCKS,
  };
}
