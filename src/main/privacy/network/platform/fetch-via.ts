// One small request over a session's route, for connection tests.
import type { Session } from '../../../../host/api';
import { readLimitedText } from '../../../base/limits/limited-body';
import { withTimeLimit } from '../../../base/timing/time-limit';
import type { Timers } from '../../../base/timing/timers';
import { parseHostPort } from '../profiles/address-forms';
import type { FetchResult, FetchViaOptions } from './platform-contract';

/**
 * The request and the time limit run against each other; a failure of either reaches the caller as
 * a rejection.
 */
export async function fetchVia(
  timers: Timers,
  session: Session,
  address: string,
  options: FetchViaOptions,
): Promise<FetchResult> {
  const { timeoutMs, maxBytes, proxyAuth } = options;
  const abort = new AbortController();

  async function ask() {
    const [, way = ''] = (await session.resolveProxy(address)).split(' ');
    const proxy = parseHostPort(way);
    const response = await session.fetch(address, {
      credentials: 'omit',
      redirect: 'error',
      cache: 'no-store',
      signal: abort.signal,
      onAuth(isProxy) {
        // Host and port come from the resolved route. A challenge by the server itself gets null.
        const auth = isProxy && proxy && proxyAuth?.({ isProxy, host: proxy.host, port: proxy.port });
        return auth ? { user: auth.username, password: auth.password } : null;
      },
    });
    const body = await readLimitedText(response.body, maxBytes);
    if (body === null) throw new Error('jawaban server uji terlalu besar');
    // Headers lowers the names and joins repeated ones: two X-Twice lines become "a, b".
    const headers = new Headers(response.headers.map(([name, value]): [string, string] => [name, value]));
    return { status: response.status, body, headers: Object.fromEntries(headers) };
  }

  try {
    return await withTimeLimit(timers, timeoutMs, ask(), () => {
      throw new Error('net::ERR_TIMED_OUT');
    });
  } finally {
    // After a timeout the request may still be running, and this ends it.
    abort.abort();
  }
}
