// Asks the system which proxy leads to the chat server.
import { errName } from '../../../../shared/base/error-name';
import type { Logger } from '../../../base/logging/log';
import { withTimeLimit } from '../../../base/timing/time-limit';
import type { Timers } from '../../../base/timing/timers';
import type { ChatEndpoint } from '../../engine/contract';
import { parseEngineProxy } from '../../engine/engine-proxy';

/**
 * Applies from the second answer on; the first is awaited without a limit.
 */
const PROXY_WAIT_MS = 3_000;

export type SystemProxy = ReturnType<typeof createSystemProxy>;
export type SystemProxyDeps = {
  endpoint: ChatEndpoint;
  resolveProxy: (address: string) => Promise<string>;
  timers: Timers;
  log: Logger;
};

/** Null is a direct connection; undefined when the system did not say in time, which only its first answer may take. */
export function createSystemProxy({ endpoint, resolveProxy, timers, log }: SystemProxyDeps) {
  // Both flags live as long as the returned function, so the unsupported proxy is logged once, not
  // at each lookup.
  let hasWarned = false;
  let isKnown = false;
  return async (): Promise<string | null | undefined> => {
    try {
      const address = endpoint.url.replace(/^ws/i, 'http');
      const asking = resolveProxy(address);
      const answer = isKnown
        ? await withTimeLimit<string | undefined>(timers, PROXY_WAIT_MS, asking, () => undefined)
        : await asking;
      if (answer === undefined) return undefined;
      // Set before parsing, so an answer with an unsupported proxy also counts as the first.
      isKnown = true;
      const { proxy, unsupported } = parseEngineProxy(answer);
      if (unsupported && !hasWarned) {
        hasWarned = true;
        log.warn('proxy sistem tidak didukung engine HV Chat (HTTPS/SOCKS4/QUIC); tidak dipakai');
      }
      return proxy;
    } catch (error) {
      // A failed lookup gives undefined just like a late one, so it is not mistaken for a direct
      // connection.
      log.warn('proxy sistem tidak terbaca untuk HV Chat', { err: errName(error) });
      return undefined;
    }
  };
}
