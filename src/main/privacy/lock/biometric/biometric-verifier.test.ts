/*
 * Runs the verifier and the real Hello helper against a shell script that stands in for the
 * Windows program, so hashing, the version check, the child process and the parsing of its output
 * are all exercised. Each test describes the script's behaviour, and setup() writes it to a
 * temporary folder and wires it in. The script saves the request it receives, which lets a test
 * read what was sent. Time limits run on manual timers and pass only when a test advances them.
 * Touch ID is played by a plain object instead.
 */
import { createHash } from 'node:crypto';
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { until } from '../../../../testing/desk/private-desktop';
import { createManualTimers } from '../../../../testing/fixtures/manual-timers';
import { nullLogger as log } from '../../../base/logging/logger';
import { type BiometricDeps, createBiometric } from './biometric-verifier';
import { createHelloHelper } from './hello-helper';

const HANDLE = '0x00000000000a01f2';
const status = (word: string) => `echo '{"event":"availability","status":"${word}"}'`;
const result = (word: string) => `echo '{"event":"result","result":"${word}"}'`;

type Script = { version?: string; check?: string; verify?: string; sha256?: string };

/** A shell script plays the program. */
function setup(
  { version = 'echo hv-hello 1.0.0', check = status('available'), verify = ':', sha256 }: Script,
  more: Partial<BiometricDeps> = {},
) {
  const folder = mkdtempSync(join(tmpdir(), 'hello-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const path = join(folder, 'program');
  const asked = join(folder, 'asked');
  // The first argument picks the branch, as with the real program. For verify, the first line of
  // standard input is saved before the answer is given, so the saved request is there once the
  // verdict is.
  const script = `#!/bin/sh\ncase $1 in\n--version) ${version};;\ncheck) ${check};;\nverify) head -n 1 > ${asked}; ${verify};;\nesac\n`;
  writeFileSync(path, script, { mode: 0o755 });
  // By default the digest fits the script just written. An empty one is passed on as it is,
  // because ?? replaces only null and undefined.
  const integrity = { sha256: sha256 ?? createHash('sha256').update(script).digest('hex'), required: true };
  const timers = createManualTimers();
  const hello = createHelloHelper({
    command: () => ({ command: path, args: [], expectVersion: '1.0.0', integrity }),
    timers,
    log,
  });
  const verifier = createBiometric({
    platform: 'win32',
    hello,
    touchId: null,
    windowHandle: () => HANDLE,
    focusWindow() {},
    timers,
    log,
    ...more,
  });
  return { verifier, timers, asked };
}

// Null stands for an available program. The noise is a JSON object holding 5000 zeros, an array
// and a bare word, all to be passed over. The last row prints the right version but appends to its
// own file, so only the second hash, taken after the version run, can notice it.
test.each<[string, Script, string | null]>([
  ['ready, after noise', { check: `printf '{"a":"%05000d"}\\n[]\\nhello\\n'; ${status('available')}` }, null],
  ['not set up', { check: status('not_configured') }, 'not_enrolled'],
  ['failing after its answer', { check: `${status('available')}; exit 1` }, 'unknown'],
  ['of another version', { version: 'echo hv-hello 1.0.0 beta' }, 'helper_missing'],
  ['another file', { sha256: '0'.repeat(64) }, 'helper_missing'],
  ['without a digest in the build', { sha256: '' }, 'helper_missing'],
  ['exchanged while it tells its version', { version: `echo hv-hello 1.0.0; echo '#' >> $0` }, 'helper_missing'],
])('a program that is %s', async (_name, script, reason) => {
  expect(await setup(script).verifier.availability()).toEqual({
    available: reason === null,
    kind: 'windows_hello',
    reason,
  });
});

// The second row shows that the first answer counts and a later 'verified' changes nothing. The
// last prints no JSON, which leaves the helper without an answer.
test.each([
  [result('verified'), true],
  [`${result('retries_exhausted')}; ${result('verified')}`, 'failed'],
  [result('device_busy'), 'canceled'],
  ['echo verified', 'unavailable'],
])('the answer %s', async (verify, outcome) => {
  const { verifier, asked } = setup({ verify });
  const verdict = await verifier.verify(`\n${'😀'.repeat(250)}`);
  expect(verdict.ok || verdict.reason).toBe(outcome);
  // The line break is turned into a space and trimmed, then 250 emoji are cut to 200 whole
  // characters, although each takes two UTF-16 units.
  expect(JSON.parse(readFileSync(asked, 'utf8'))).toEqual({ message: '😀'.repeat(200), hwnd: HANDLE });
});

test('a prompt that nobody answers is ended, and counts as cancelled', async () => {
  // exec puts sleep in the place of the shell, so ending the process leaves no child behind.
  const { verifier, timers, asked } = setup({ verify: 'exec sleep 60' });
  const verdict = verifier.verify('Unlock');
  // The clock may move only once the script has opened its file; by then the verify run is under
  // way and its limit of 120 seconds can expire.
  await until(() => existsSync(asked), 'the prompt');
  timers.advance(122_000);
  expect(await verdict).toEqual({ ok: false, reason: 'canceled' });
});

test('Touch ID tells a cancel from a failure; Linux has nothing', async () => {
  for (const [answer, outcome] of [
    ['verified', true],
    ['cancelled', 'canceled'],
    ['failed', 'failed'],
  ] as const) {
    const { verifier } = setup({}, { platform: 'darwin', touchId: { isAvailable: true, ask: async () => answer } });
    const verdict = await verifier.verify('Unlock');
    expect(verdict.ok || verdict.reason).toBe(outcome);
  }
  // The script would answer 'verified', but on Linux it is not asked.
  const { verifier } = setup({ verify: result('verified') }, { platform: 'linux' });
  expect(await verifier.availability()).toMatchObject({ reason: 'unsupported_os' });
  expect(await verifier.verify('Unlock')).toEqual({ ok: false, reason: 'unavailable' });
});
