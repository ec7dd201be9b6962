// Trades a pairing code for the credentials of a device.
import * as v from 'valibot';
import type { Session } from '../../../../host/api';
import { matching } from '../../../../shared/base/schema-rules';
import { parseRetryAfter } from '../../../../shared/online/hub-contract';
import type { Timers } from '../../../base/timing/timers';
import { UuidOrNullSchema } from './credential-store';

/**
 * A field that is null or left out gets the default, so the code that adopts the answer can count
 * on a string. One longer than `max` is not cut but fails the whole answer.
 */
const label = (max: number) => v.nullish(v.pipe(v.string(), v.maxLength(max)), '');
/**
 * Starts from the raw text, so that broken JSON is a failed parse like any wrong field and nothing
 * has to be caught. The token may hold printable ASCII only, without spaces or line breaks, as it
 * would otherwise break a header.
 */
const PairResponseSchema = v.pipe(
  v.string(),
  v.parseJson(),
  v.object({
    device_id: matching(/^[A-Za-z0-9._:-]{1,128}$/),
    token: matching(/^[!-~]{8,4096}$/),
    name: label(256),
    user_ref: label(512),
    account_id: UuidOrNullSchema,
    desktop_client_id: UuidOrNullSchema,
  }),
);

export type PairResponse = v.InferOutput<typeof PairResponseSchema>;
export type PairingAnswer =
  | { kind: 'ok'; response: PairResponse }
  | { kind: 'invalid_code' }
  | { kind: 'bad_response' }
  | { kind: 'rate_limited'; seconds: number }
  | { kind: 'server'; status: number }
  | { kind: 'network'; message: string };

export type PairingRequest = {
  fetch: Session['fetch'];
  hubUrl: string;
  code: string;
  /** The same for a second try with the same code, so that the hub can repeat an answer that was lost. */
  nonce: string;
  timeoutMs: number;
  timers: Pick<Timers, 'after'>;
  now(): number;
};

/**
 * Does not reject: whatever goes wrong comes back as one of the kinds of `PairingAnswer`, and the
 * caller chooses the text for the user.
 */
export async function requestPairing({
  fetch,
  hubUrl,
  code,
  nonce,
  timeoutMs,
  timers,
  now,
}: PairingRequest): Promise<PairingAnswer> {
  const request = new AbortController();
  // Runs on until the body has been read, not just until the headers are there.
  const cancelTimer = timers.after(timeoutMs, () => request.abort(new Error('timeout pairing')));
  try {
    const response = await fetch(new URL('/v1/device/pair', hubUrl).href, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', Accept: 'application/json', 'X-HV-Pair-Nonce': nonce },
      body: JSON.stringify({ code }),
      credentials: 'omit',
      redirect: 'error',
      signal: request.signal,
    });
    const { status } = response;
    if (status === 201) {
      // A body that breaks off ends as `bad_response` and not as `network`, because its rejection
      // is caught here and never reaches the `catch` below.
      const read = v.safeParse(PairResponseSchema, await response.text().catch(() => ''));
      return read.success ? { kind: 'ok', response: read.output } : { kind: 'bad_response' };
    }
    request.abort(); // its body is of no use
    if (status === 400) return { kind: 'invalid_code' };
    // Takes in every status not named here, other successes such as 200 included: only 201 counts
    // as paired.
    if (status !== 429) return { kind: 'server', status };
    // Without a usable header the wait is a minute. Seconds are rounded up and are at least one,
    // so that nobody is told to try too early: 1,200 ms gives 2, and 0 ms gives 1.
    const waitMs = parseRetryAfter(response.header('retry-after'), now()) ?? 60_000;
    return { kind: 'rate_limited', seconds: Math.max(1, Math.ceil(waitMs / 1_000)) };
  } catch (error) {
    // The timeout ends here as well, and so do a redirect, which `redirect: 'error'` turns into a
    // failure, and a `hubUrl` that cannot be parsed, since the URL is built inside the `try`.
    return { kind: 'network', message: error instanceof Error ? error.message : String(error) };
  } finally {
    cancelTimer();
  }
}
