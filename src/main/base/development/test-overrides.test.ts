import assert from 'node:assert/strict';
import { test } from 'vitest';
import { NO_OVERRIDES, parseTestOverrides, type TestOverrides } from './test-overrides';

function parse(env: Record<string, string>, isPackaged = false) {
  const warnings: string[] = [];
  const overrides = parseTestOverrides({ env, isPackaged, warn: (message) => warnings.push(message) });
  return { overrides, warnings };
}

const cases: Array<[string, Record<string, string>, Partial<TestOverrides>, warnings: number]> = [
  ['nothing set', {}, {}, 0],
  ['test mode hides the splash', { HV_E2E: '1' }, { e2e: true, splash: false }, 0],
  ['unless it is asked for', { HV_E2E: '1', HV_E2E_SPLASH: '1' }, { e2e: true }, 0],
  ['only "1" switches on', { HV_E2E: 'true', HV_NO_WARMUP: 'yes', HV_PERF_LOG: ' 1' }, {}, 0],
  [
    'switches that need test mode do nothing without it',
    { HV_E2E_UI: 'blank', HV_TEST_PLAINTEXT_SECRETS: '1', HV_TEST_COOKIE_STORE_SECURE: '1', HV_E2E_SPLASH_MIN_MS: 'x' },
    {},
    0,
  ],
  ['others work alone', { HV_NO_WARMUP: '1', HV_PERF_LOG: '1' }, { noWarmup: true, perfLog: true }, 0],
  ['shortest sleep delay', { HV_TEST_HIBERNATE_MS: '100' }, { hibernateMs: 100 }, 0],
  ['longest sleep delay', { HV_TEST_HIBERNATE_MS: '86400000' }, { hibernateMs: 86_400_000 }, 0],
  ['too short a sleep delay', { HV_TEST_HIBERNATE_MS: '99' }, {}, 1],
  ['too long a sleep delay', { HV_TEST_HIBERNATE_MS: '86400001' }, {}, 1],
  ['too long a splash', { HV_E2E: '1', HV_E2E_SPLASH_MIN_MS: '10001' }, { e2e: true, splash: false }, 1],
];
for (const [name, env, changed, warningCount] of cases) {
  test(name, () => {
    const { overrides, warnings } = parse(env);
    assert.deepEqual(overrides, { ...NO_OVERRIDES, ...changed });
    assert.equal(warnings.length, warningCount);
  });
}

test('a packaged build reads nothing', () => {
  assert.equal(parse({ HV_E2E: '1', HV_TEST_PLAINTEXT_SECRETS: '1' }, true).overrides, NO_OVERRIDES);
});

test('keeps the good test addresses and names the bad ones', () => {
  const { overrides, warnings } = parse({
    HV_TEST_SERVICE_URLS: JSON.stringify({
      mail: 'http://127.0.0.1:8080/inbox',
      chat: 'http://user:word@127.0.0.1/',
      'Not a type': 'http://127.0.0.1/',
    }),
  });
  assert.deepEqual([...overrides.serviceUrls], [['mail', 'http://127.0.0.1:8080/inbox']]);
  assert.deepEqual(warnings, [
    'HV_TEST_SERVICE_URLS: URL untuk "chat" tidak valid (credentials)',
    'HV_TEST_SERVICE_URLS: entri "Not a type" diabaikan',
  ]);
  for (const text of ['["http://127.0.0.1/"]', 'null', '{']) {
    assert.equal(parse({ HV_TEST_SERVICE_URLS: text }).warnings.length, 1, text);
  }
});
