import { expect, test } from 'vitest';
import { effectiveAccountRequired, resolveAccountUrls } from './account-urls';
import { nextAfterFailure } from './sign-in/poll-step';

test.for<[string, boolean, Record<string, string>, boolean]>([
  ['no real API: nobody could pass the gate', false, {}, false],
  ['a real API', false, { HV_API_URL: 'http://127.0.0.1:1/' }, true],
  ['an address that is more than an origin', false, { HV_API_URL: 'http://127.0.0.1:1/v1' }, false],
  ['an address with a login', false, { HV_API_URL: 'http://me@127.0.0.1:1' }, false],
  ['a release ignores the variables', true, { HV_API_URL: 'http://127.0.0.1:1' }, false],
  ['under test', false, { HV_API_URL: 'http://127.0.0.1:1', HV_E2E: '1' }, false],
  ['under test, asked for', false, { HV_API_URL: 'http://127.0.0.1:1', HV_E2E: '1', HV_TEST_ACCOUNT_GATE: '1' }, true],
])('the gate: %s', ([, isPackaged, environment, isRequired]) => {
  const urls = resolveAccountUrls(isPackaged, environment);
  expect(effectiveAccountRequired(urls, environment['HV_E2E'] === '1', environment)).toBe(isRequired);
});

test.for<[object, object]>([
  [{ code: 'slow_down' }, { waitMs: 45_000, intervalMs: 45_000 }],
  [
    { code: 'slow_down', details: { interval: 90 } },
    { waitMs: 90_000, intervalMs: 90_000 },
  ],
  [{ code: 'slow_down', details: { interval: 400 } }, { intervalMs: 45_000 }],
  [
    { status: 429, retryAfterMs: 900_000 },
    { waitMs: 300_000, intervalMs: 40_000 },
  ],
  [{ status: 503 }, { waitMs: 60_000, intervalMs: 40_000 }],
  [{ status: 503, code: 'access_denied' }, { fail: 'access_denied' }],
  [{ status: 404 }, { fail: 'server' }],
])('a poll every 40 s that is answered %j', ([answer, step]) => {
  const failure = { ok: false, kind: 'http', status: 400, code: null, details: null, retryAfterMs: null } as const;
  expect(nextAfterFailure({ ...failure, ...answer }, 40_000)).toMatchObject(step);
});
