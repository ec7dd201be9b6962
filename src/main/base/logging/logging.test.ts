import assert from 'node:assert/strict';
import { mkdtempSync, readdirSync, readFileSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import * as v from 'valibot';
import { describe, test } from 'vitest';
import { TOKEN_PREFIXES } from '../../../shared/base/token-prefixes';
import { createLogFile } from './log-file';
import { createLogger, redact } from './logger';

const word = 'Ab3_-xyz';
const jws = `eyJ${word}.${word}.${word}`;
const texts: Array<[string, string]> = [
  ['sent bearer ab.C-1 to it', 'sent Bearer [disamarkan] to it'],
  [`token ${jws}!`, 'token [jws disamarkan]!'],
  ...Object.values(TOKEN_PREFIXES).map((prefix): [string, string] => [`<${prefix}${word}>`, `<${prefix}[disamarkan]>`]),
  [`https://a.test/?x=1&CODE=${'a'.repeat(16)}&y=2`, 'https://a.test/?x=1&CODE=[disamarkan]&y=2'],
  [`https://a.test/?code=${'a'.repeat(15)}`, `https://a.test/?code=${'a'.repeat(15)}`],
];
for (const [text, clean] of texts) {
  test(`hides the secret in: ${clean}`, () => assert.equal(redact(text), clean));
}

test('hides what stands under a secret name, at any depth that is written at all', () => {
  const details = { Password: 1, ACCESS_TOKEN: { a: 1 }, tokens: 2, passcode: 3, list: [{ cookie: 'x' }] };
  const mark = '[disamarkan]';
  assert.deepEqual(redact(details), {
    Password: mark,
    ACCESS_TOKEN: mark,
    tokens: 2,
    passcode: 3,
    list: [{ cookie: mark }],
  });
  assert.deepEqual(redact({ a: { b: { c: { d: { e: { f: 1 } } } } } }), { a: { b: { c: { d: { e: '[…]' } } } } });
});

describe('errors', () => {
  test('keep their code and their causes, and lose secrets and long stacks', () => {
    const cause = Object.assign(new Error('Bearer abc'), { code: 'ENOENT', extra: 'not logged' });
    const error = new Error('outer', { cause });
    error.stack = 'x'.repeat(5_000);
    const clean = redact({ error }) as { error: { stack: string; cause: Record<string, unknown> } };
    assert.equal(clean.error.stack, `${'x'.repeat(4_096)}…`);
    const { stack, ...rest } = clean.error.cause;
    assert.deepEqual(rest, { name: 'Error', message: 'Bearer [disamarkan]', errCode: 'ENOENT' });
    assert.ok(!String(stack).includes('abc'));
  });

  test('a chain of causes that leads back to itself ends', () => {
    const error = new Error('round');
    error.cause = error;
    assert.equal(JSON.stringify(redact(error)).match(/"message"/g)?.length, 5);
  });

  test('of a validation do not quote the refused value', () => {
    const { issues } = v.safeParse(v.object({ pin: v.pipe(v.string(), v.regex(/^\d+$/)) }), { pin: 'my secret' });
    const text = JSON.stringify(redact(new v.ValiError(issues!)));
    assert.match(text, /pin: regex/);
    assert.doesNotMatch(text, /my secret/);
  });
});

describe('the log file', () => {
  function setup(options: { maxBytes?: number } = {}) {
    const folder = join(mkdtempSync(join(tmpdir(), 'log-')), 'logs');
    const path = join(folder, 'main.log');
    const log = createLogger(createLogFile({ path, minimumLevel: 'info', ...options }), 'main');
    return { folder, path, log, lines: () => readFileSync(path, 'utf8').trimEnd().split('\n') };
  }

  test('holds one line for each entry, from the lowest level on', () => {
    const { log, path, lines } = setup();
    log.child('core').child('settings').warn('gagal\n2030 error [main] palsu', { password: 'x', n: 1 });
    log.debug('tidak ditulis');
    assert.equal(lines().length, 1);
    assert.match(
      lines()[0]!,
      / warn \[main:core:settings\] gagal 2030 error .* \{"password":"\[disamarkan\]","n":1\}$/,
    );
    assert.equal(statSync(path).mode & 0o077, 0);
  });

  test('keeps the newest entries when it is full', () => {
    const { log, folder, lines } = setup({ maxBytes: 1_000 });
    for (let n = 0; n < 100; n++) log.info(`entri ${n}`);
    assert.deepEqual(readdirSync(folder).sort(), ['main.log', 'main.old.log']);
    assert.match(lines().at(-1)!, /entri 99$/);
    for (const name of readdirSync(folder)) assert.ok(statSync(join(folder, name)).size <= 1_000);
  });
});
