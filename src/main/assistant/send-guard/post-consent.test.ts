import { expect, test } from 'vitest';
import type { FetchResponse } from '../../../host/api';
import { type GivenConsent, postConsent } from './post-consent';

const CONSENT: GivenConsent = {
  instanceId: 'whatsapp-000001',
  serviceType: 'whatsapp',
  kind: 'wa_send_risk',
  textVersion: 'wa-send-risk-1',
  locale: 'en',
  textSha256: 'a'.repeat(64),
  acceptedAt: '2026-10-01T00:00:00.000Z',
};
const RECORD = {
  id: 'ABCDEF01-0000-4000-8000-000000000001',
  kind: 'wa_send_risk',
  text_version: 'wa-send-risk-1',
  recorded_at: '2026-10-01T07:00:01+07:00',
};

test.each<[string, string | null, number, unknown, object]>([
  ['recorded', 'token', 201, RECORD, { ok: true, id: RECORD.id.toLowerCase(), recordedAt: RECORD.recorded_at }],
  ['signed out', null, 201, RECORD, { reason: 'not_signed_in' }],
  ['token refused', 'token', 401, {}, { reason: 'not_signed_in' }],
  ['server in trouble', 'token', 503, RECORD, { reason: 'offline' }],
  ['another consent recorded', 'token', 200, { ...RECORD, kind: 'wa_new_contacts' }, { reason: 'offline' }],
  ['a time that the ledger cannot keep', 'token', 200, { ...RECORD, recorded_at: 'today' }, { reason: 'offline' }],
])('%s', async (_, token, status, body, expected) => {
  const fetch = async () => ({ status, text: async () => JSON.stringify(body) }) as FetchResponse;
  const api = { apiUrl: 'https://api.example', appVersion: '1.0.0', accessToken: async () => token, fetch };
  expect(await postConsent(api, CONSENT)).toMatchObject(expected);
});
