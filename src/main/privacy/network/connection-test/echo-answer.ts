// Reads what the address echo has answered, or why it has not.
import * as v from 'valibot';
import { classifyEngineError } from '../errors/classify-errors';
import { type NetworkError, networkError, SetupFailure, UNKNOWN } from '../errors/network-error';
import type { FetchResult } from '../platform/platform-contract';
import { parseIp } from '../profiles/address-forms';
import type { SeenAs } from './test-outcome';

/**
 * A body that is no JSON becomes a failed parse here instead of an exception, and a country that
 * is missing or null becomes the empty string, which the pattern further down turns into null.
 */
const EchoSchema = v.pipe(
  v.string(),
  v.parseJson(),
  v.object({ ip: v.pipe(v.string(), v.maxLength(64)), country: v.nullish(v.string(), '') }),
);

export function parseIpResponse(body: string): SeenAs | null {
  const parsed = v.safeParse(EchoSchema, body);
  const ip = parsed.success && parseIp(parsed.output.ip.trim());
  if (!ip) return null;
  const { country } = parsed.output;
  // Two characters pass, a capital letter and then a capital or digit: "DE" and "T1" are kept,
  // while "de", "XX" and the empty string become null. An odd country thus never costs the caller
  // the address.
  return { ip: ip.canonical, country: /^[A-Z][A-Z0-9]$/.test(country) && country !== 'XX' ? country : null };
}

/**
 * The names are looked up in lower case, so the keys of `headers` have to be in lower case too;
 * the values may have either.
 */
export function isCloudflareChallenge({ status, headers }: Pick<FetchResult, 'status' | 'headers'>): boolean {
  const header = (name: string) => headers[name]?.toLowerCase() ?? '';
  const isItsPage = header('server') === 'cloudflare' && header('content-type').startsWith('text/html');
  return (status === 403 || status === 503) && (header('cf-mitigated') === 'challenge' || isItsPage);
}

/** Throws a `SetupFailure`. */
export function readEchoAnswer(answer: FetchResult): SeenAs {
  // Status 407 comes from a proxy that wants a login, not from the echo server, so it is reported
  // as a login error before the body matters.
  if (answer.status === 407) throw new SetupFailure(networkError('auth'));
  const seenAs = answer.status === 200 ? parseIpResponse(answer.body) : null;
  if (seenAs) return seenAs;
  const otherwise = isCloudflareChallenge(answer) ? 'net.testServerBlocked' : 'net.testServerBad';
  throw new SetupFailure(networkError('unknown', answer.status === 429 ? 'net.testServerBusy' : otherwise));
}

export function classifyFetchError(failure: unknown): NetworkError {
  const message = failure instanceof Error ? failure.message : '';
  // Engine codes go first; the looser search for a timeout sees just the messages without one.
  if (/ERR_[A-Z_]+/.test(message)) return classifyEngineError(message);
  return /time-?out|timed ?out/i.test(message) ? networkError('timeout') : UNKNOWN;
}
