// Opens connections through one SOCKS5 proxy, and tells when that proxy falls ill or recovers.
import type { Socket, TcpSocketConnectOpts } from 'node:net';
import { SocksClient } from 'socks';
import type { NameLookup } from '../../../../host/api';
import { attempt } from '../../../../shared/base/attempt';
import type { QuietLog } from '../../../base/limits/quiet-log';
import { isWithin } from '../../../base/limits/rate-gate';
import { classifySocksError } from '../errors/classify-errors';
import type { NetworkVerdict } from '../errors/network-error';
import type { Upstream } from './endpoint-spec';

export type UpstreamResult = NetworkVerdict;
export type SocksUpstreamDeps = {
  upstream: Upstream;
  /** Finds the proxy itself. */
  lookup: NameLookup | undefined;
  connectTimeoutMs: number;
  onResult: (result: UpstreamResult) => void;
  quietLog: QuietLog;
  now: () => number;
};

const FAILURE_REPORT_GAP_MS = 5_000;

export function createSocksUpstream({
  upstream,
  lookup,
  connectTimeoutMs,
  onResult,
  quietLog,
  now,
}: SocksUpstreamDeps) {
  const { host, port, username: userId, password } = upstream;
  let told: { ok: boolean; at: number } | null = null;

  function report(result: UpstreamResult) {
    const isKnown = told?.ok === result.ok && (result.ok || isWithin(told.at, FAILURE_REPORT_GAP_MS, now()));
    if (isKnown) return;
    told = { ok: result.ok, at: now() };
    attempt(
      () => onResult(result),
      () => {},
    );
  }

  return Object.freeze({
    /** A name goes to the proxy as it is, so no question for it leaves this computer. Null: no connection. */
    async open(destination: { host: string; port: number }): Promise<Socket | null> {
      try {
        const { socket } = await SocksClient.createConnection({
          command: 'connect',
          proxy: { type: 5, host, port, userId, password },
          destination,
          timeout: connectTimeoutMs,
          set_tcp_nodelay: true,
          socket_options: { lookup } as TcpSocketConnectOpts,
        });
        report({ ok: true });
        return socket;
      } catch (thrown) {
        // What was thrown carries the login, so it goes no further.
        const error = classifySocksError(thrown);
        const isProxyWell = error.key === 'net.targetUnreachable';
        if (!isProxyWell) quietLog.warn(error.code, 'relay: proxy SOCKS5 hulu gagal', { errCode: error.code });
        report(isProxyWell ? { ok: true } : { ok: false, error });
        return null;
      }
    },
  });
}
