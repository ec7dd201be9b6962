// Sends one batch of anonymous events to the vendor. Whatever happens is an answer, never an exception.
import type { Session } from '../../../host/api';
import type { DesktopTelemetryEvent } from '../../../shared/app/telemetry-contract';
import { isRecord } from '../../../shared/base/identifiers';
import { readLimitedText } from '../../base/limits/limited-body';

const MAX_ANSWER_BYTES = 8_192;

export type TelemetryAccount = {
  apiOrigin: string;
  /** Null: nobody is signed in. */
  accessToken: () => Promise<string | null>;
};
export type UploadOutcome =
  | { kind: 'accepted' /** By the server, which has a daily limit of its own. */; dropped: number }
  | { kind: 'signed_out' | 'unauthorized' }
  | { kind: 'rejected'; status: number }
  | { kind: 'rate_limited' | 'unavailable'; retryAfterMs: number | null };
export type UploadDeps = {
  fetch: Session['fetch'];
  account: TelemetryAccount;
  /** The time of day. */
  now: () => number;
};

export async function uploadTelemetry(
  { fetch, account, now }: UploadDeps,
  events: readonly DesktopTelemetryEvent[],
  signal: AbortSignal,
): Promise<UploadOutcome> {
  const token = await account.accessToken().catch(() => null);
  if (token === null) return { kind: 'signed_out' };
  try {
    const response = await fetch(`${account.apiOrigin}/v1/desktop/diagnostics`, {
      method: 'POST',
      headers: {
        Accept: 'application/json',
        'Content-Type': 'application/json',
        Authorization: `Bearer ${token}`,
      },
      body: JSON.stringify({ events }),
      credentials: 'omit',
      redirect: 'error', // the token is for this server only
      cache: 'no-store',
      signal,
    });
    const { status } = response;
    // The status has told the main thing already.
    const answer = await readLimitedText(response.body, MAX_ANSWER_BYTES).catch(() => null);
    const retryAfterMs = parseRetryAfter(response.header('retry-after'), now());
    if (status >= 200 && status < 300) return { kind: 'accepted', dropped: parseDropped(answer) };
    if (status === 401) return { kind: 'unauthorized' };
    if (status === 429) return { kind: 'rate_limited', retryAfterMs };
    if ([400, 413, 422].includes(status)) return { kind: 'rejected', status };
    return { kind: 'unavailable', retryAfterMs };
  } catch {
    return { kind: 'unavailable', retryAfterMs: null };
  }
}

function parseDropped(answer: string | null): number {
  try {
    const counts: unknown = JSON.parse(answer ?? '');
    const dropped = isRecord(counts) ? counts['dropped'] : 0;
    return typeof dropped === 'number' ? dropped : 0;
  } catch {
    return 0;
  }
}

const HTTP_DATE = /^[A-Z][a-z]{2}, \d{2} [A-Z][a-z]{2} \d{4} \d{2}:\d{2}:\d{2} GMT$/;

/** The header holds seconds or a date. */
export function parseRetryAfter(header: string | null, nowMs: number): number | null {
  const text = header?.trim() ?? '';
  if (/^\d{1,9}$/.test(text)) return Number(text) * 1_000;
  const at = HTTP_DATE.test(text) ? Date.parse(text) : Number.NaN;
  return Number.isNaN(at) ? null : Math.max(0, at - nowMs);
}
