// Records a consent with the vendor's account service. Only a recorded one counts.
import * as v from 'valibot';
import type { Session } from '../../../host/api';
import { attemptAsync } from '../../../shared/base/attempt';
import { DateTimeSchema } from '../../../shared/base/date-time';
import { UUID_PATTERN } from '../../../shared/base/identifiers';
import { matching } from '../../../shared/base/schema-rules';
import type { LedgerConsent } from './ledger/ledger';

const TIMEOUT_MS = 15_000;

export type ConsentApi = {
  apiUrl: string;
  fetch: Session['fetch'];
  appVersion: string;
  accessToken: () => Promise<string | null>;
};
export type GivenConsent = Omit<LedgerConsent, 'recordedAt' | 'recordId'> & { readonly serviceType: string };
export type ConsentReceipt =
  | { readonly ok: true; readonly id: string; readonly recordedAt: string }
  | { readonly ok: false; readonly reason: 'offline' | 'not_signed_in' };

export async function postConsent(api: ConsentApi, consent: GivenConsent): Promise<ConsentReceipt> {
  const token = await attemptAsync(api.accessToken, () => null);
  if (!token) return { ok: false, reason: 'not_signed_in' };

  const AnswerSchema = v.object({
    id: matching(UUID_PATTERN),
    kind: v.literal(consent.kind),
    text_version: v.literal(consent.textVersion),
    recorded_at: DateTimeSchema,
  });
  try {
    const response = await api.fetch(new URL('/v1/desktop/consents', api.apiUrl).href, {
      method: 'POST',
      headers: {
        Authorization: `Bearer ${token}`,
        'Content-Type': 'application/json',
        Accept: 'application/json',
        'X-HV-App-Version': api.appVersion,
      },
      body: JSON.stringify({
        kind: consent.kind,
        text_version: consent.textVersion,
        locale: consent.locale,
        text_sha256: consent.textSha256,
        service: consent.serviceType,
        account: consent.instanceId,
        accepted_at: consent.acceptedAt,
      }),
      redirect: 'error',
      signal: AbortSignal.timeout(TIMEOUT_MS),
    });
    const body = await response.text();
    if (response.status === 401) return { ok: false, reason: 'not_signed_in' };
    if (response.status !== 200 && response.status !== 201) return { ok: false, reason: 'offline' };
    const answer = v.parse(AnswerSchema, JSON.parse(body));
    return { ok: true, id: answer.id.toLowerCase(), recordedAt: answer.recorded_at };
  } catch {
    return { ok: false, reason: 'offline' };
  }
}
