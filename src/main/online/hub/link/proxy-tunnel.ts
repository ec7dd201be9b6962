// Reaches the hub through an HTTP or HTTPS proxy. No login is ever sent to the proxy.
import { connect as connectTcp, isIP, isIPv6, type Socket } from 'node:net';
import { connect as connectTls, type SecureContext } from 'node:tls';
import type { Timers } from '../../../base/timing/timers';
import type { ProxyServer } from './proxy-rule';
import type { ConnectFailure } from './socket-end';

const MAX_ANSWER_BYTES = 16_384;
const CERTIFICATE_CODES =
  /CERT|SELF_SIGNED|UNABLE_TO_VERIFY|UNABLE_TO_GET_ISSUER|ALTNAME|HOSTNAME_MISMATCH|INVALID_CA|INVALID_PURPOSE/;

export class ProxyError extends Error {
  readonly reason: 'proxy' | 'proxy_auth';
  readonly status: number | null;

  constructor(message: string, status: number | null = null) {
    super(message);
    this.name = 'ProxyError';
    this.reason = status === 407 ? 'proxy_auth' : 'proxy';
    this.status = status;
  }
}

export function classifyConnectError(error: Error & { code?: unknown }): ConnectFailure | null {
  if (error instanceof ProxyError) return error.reason;
  return typeof error.code === 'string' && CERTIFICATE_CODES.test(error.code) ? 'tls' : null;
}

export type TunnelOptions = {
  proxy: ProxyServer;
  secureTarget: boolean;
  userAgent: string;
  /** Whom to trust, for the proxy and for the hub. */
  secureContext: SecureContext | undefined;
  timeoutMs: number;
  timers: Pick<Timers, 'after'>;
  /** Gives up a tunnel that is not there yet. */
  signal: AbortSignal;
};

function refusalOf(answer: string): ProxyError | null {
  const status = Number(/^HTTP\/1\.[01] (\d{3})/.exec(answer)?.[1] ?? 0);
  if (status === 200) return null;
  if (status === 407) return new ProxyError('proxy meminta autentikasi (407)', status);
  return new ProxyError(`proxy menolak CONNECT (${status || 'jawaban tidak dikenal'})`, status || null);
}

/** Answers a maker of connections, as Node's HTTP client takes one. */
export function tunnelConnection({
  proxy,
  secureTarget,
  userAgent,
  secureContext,
  timeoutMs,
  timers,
  signal,
}: TunnelOptions) {
  // An address has no place in the greeting; the certificate is still checked against `host`.
  const tlsTo = (host: string) => ({ host, secureContext, servername: isIP(host) ? '' : host });

  return (target: { host: string; port?: number | string }, done: (error: Error | null, stream?: Socket) => void) => {
    const { host } = target;
    const authority = `${isIPv6(host) ? `[${host}]` : host}:${target.port || (secureTarget ? 443 : 80)}`;
    const socket: Socket = proxy.secure
      ? connectTls({ ...tlsTo(proxy.host), port: proxy.port })
      : connectTcp({ host: proxy.host, port: proxy.port });
    let answer = Buffer.alloc(0);
    let isDone = false;

    function finish(error: Error | null) {
      if (isDone) return;
      isDone = true;
      cancelTimer();
      signal.removeEventListener('abort', giveUp);
      socket.off('readable', read).off('end', hungUp);
      if (!error) return done(null, secureTarget ? connectTls({ ...tlsTo(host), socket }) : socket);
      socket.destroy();
      done(error);
    }

    function read() {
      for (let chunk = socket.read(); chunk !== null; chunk = socket.read()) answer = Buffer.concat([answer, chunk]);
      const end = answer.indexOf('\r\n\r\n');
      if (end < 0 || end > MAX_ANSWER_BYTES) {
        if (answer.length > MAX_ANSWER_BYTES) finish(new ProxyError('jawaban CONNECT proxy terlalu besar'));
        return;
      }
      const rest = answer.subarray(end + 4);
      if (rest.length > 0) socket.unshift(rest);
      finish(refusalOf(answer.toString('latin1', 0, end)));
    }

    const giveUp = () => finish(new Error('dibatalkan'));
    const hungUp = () => finish(new ProxyError('proxy menolak CONNECT (jawaban tidak dikenal)'));
    const cancelTimer = timers.after(timeoutMs, () =>
      finish(new ProxyError('proxy tidak menjawab CONNECT tepat waktu')),
    );
    signal.addEventListener('abort', giveUp);
    socket.on('error', finish).on('readable', read).on('end', hungUp);
    socket.once(proxy.secure ? 'secureConnect' : 'connect', () => {
      const headers = [`Host: ${authority}`, `User-Agent: ${userAgent}`, 'Proxy-Connection: keep-alive'];
      socket.write([`CONNECT ${authority} HTTP/1.1`, ...headers, '', ''].join('\r\n'));
    });
  };
}
