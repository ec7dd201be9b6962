// Has the application look names up over HTTPS, and checks whether that resolver answers.
import type { App, Session } from '../../../../host/api';
import { readLimitedBytes } from '../../../base/limits/limited-body';
import type { Logger } from '../../../base/logging/log';

export const DEFAULT_DOH_URL = 'https://cloudflare-dns.com/dns-query';

const DOH_CHECK_NAME = 'example.com';
const DOH_CHECK_TIMEOUT_MS = 5_000;
const MAX_ANSWER_BYTES = 65_535;
const DNS_MESSAGE = 'application/dns-message';

/** One question for an IPv4 address (RFC 1035). */
function dohCheckQuery(): Uint8Array {
  const name = DOH_CHECK_NAME.split('.').flatMap((label) => [label.length, ...Buffer.from(label)]);
  return Uint8Array.of(0, 0, 1, 0, 0, 1, 0, 0, 0, 0, 0, 0, ...name, 0, 0, 1, 0, 1);
}

/** An answer, without an error, with at least one record. */
const isDohCheckAnswer = (bytes: Uint8Array) =>
  bytes.length >= 12 && (bytes[2]! & 0x80) !== 0 && (bytes[3]! & 0x0f) === 0 && bytes[6]! + bytes[7]! > 0;

export type SecureDnsDeps = {
  app: Pick<App, 'setHostResolver'>;
  /** One that nothing else uses: it goes the computer's own way, as the questions for names do. */
  checkSession: () => Session;
  dohUrl: string;
  log: Logger;
};

export function createSecureDns({ app, checkSession, dohUrl, log }: SecureDnsDeps) {
  let state = { on: false, strict: false };

  function apply(next: typeof state) {
    state = next;
    app.setHostResolver(next.on ? { mode: next.strict ? 'secure' : 'automatic', servers: [dohUrl] } : { mode: 'off' });
    log.info('DNS terenkripsi untuk profil jaringan', next);
  }

  async function ask(): Promise<boolean> {
    const response = await checkSession().fetch(dohUrl, {
      method: 'POST',
      headers: { 'content-type': DNS_MESSAGE, accept: DNS_MESSAGE },
      body: dohCheckQuery(),
      credentials: 'omit',
      redirect: 'error',
      cache: 'no-store',
      signal: AbortSignal.timeout(DOH_CHECK_TIMEOUT_MS),
    });
    const answer = await readLimitedBytes(response.body, MAX_ANSWER_BYTES);
    return response.status === 200 && answer !== null && isDohCheckAnswer(answer);
  }

  return Object.freeze({
    setOn: (on: boolean) => apply({ on, strict: on && state.strict }),
    setStrict(strict: boolean) {
      if (state.on && strict !== state.strict) apply({ on: true, strict });
    },
    check: () => ask().catch(() => false),
  });
}
