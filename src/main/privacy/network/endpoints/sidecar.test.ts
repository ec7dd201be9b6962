// Programs that misbehave, in place of the tunnel program.
import assert from 'node:assert/strict';
import { randomUUID } from 'node:crypto';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createManualTimers } from '../../../../testing/fixtures/manual-timers';
import { nullLogger } from '../../../base/logging/logger';
import { type SidecarEvent, startSidecar } from './sidecar';

const PATIENCE = { timeout: 15_000 };
const READY = `say({ event: 'ready', http: '127.0.0.1:8123' });`;

function setup(script: string, expectVersion?: string) {
  const timers = createManualTimers();
  const logged: string[] = [];
  const note = (message: string, details?: object) => void logged.push(message + JSON.stringify(details));
  const program = `const say = (line) => console.log(JSON.stringify(line)); process.stdin.resume(); ${script}`;
  const cmd = { command: process.execPath, args: ['-e', program, '--'], env: { GIVEN: '1' }, expectVersion };
  const started = startSidecar({ cmd, config: 'text', log: { ...nullLogger, debug: note, warn: note }, timers });
  return { started, timers, logged };
}

test.each([
  ['protocol', `say({ event: 'ready', http: '192.0.2.1:8123' })`],
  ['protocol', `say({ event: 'ready', http: '127.0.0.1:0' })`],
  ['config', `say({ event: 'error', code: 'config' }); process.exit(1)`],
  ['internal', `say({ event: 'error', code: 'No-Good' })`],
  ['exited', 'process.exit(0)'],
])('fails with "%s" after %s', (kind, script) => assert.rejects(setup(script).started, { kind }));

test('a program that is not there is told apart', async () => {
  const cmd = { command: `/${randomUUID()}`, args: [] };
  await assert.rejects(startSidecar({ cmd, config: '', log: nullLogger }), { kind: 'missing' });
});

test('only the program of this version is started', async () => {
  const program = (status: number) =>
    `if (process.argv[1] === '--version') { console.log(' hv-tunnel 1.0.0 \\nmore'); process.exit(${status}) } ${READY}`;
  await assert.rejects(setup(program(0), '2.0.0').started, { kind: 'version' });
  await assert.rejects(setup(program(1), '1.0.0').started, { kind: 'version' });
  await (await setup(program(0), '1.0.0').started).stop();
});

test('a program that never gets ready is ended', async () => {
  const { started, timers, logged } = setup('console.error(process.pid); setInterval(() => {}, 1000)');
  await expect.poll(() => logged, PATIENCE).toHaveLength(1);
  timers.advance(20_000);
  await assert.rejects(started, { kind: 'timeout' });
  const pid = Number(/\d+/.exec(logged[0]!));
  await vi.waitFor(() => assert.throws(() => process.kill(pid, 0)), PATIENCE);
});

test('follows its figures through any noise, and keeps keys and our environment apart from it', async () => {
  vi.stubEnv('HV_PRIVATE', '1');
  onTestFinished(() => void vi.unstubAllEnvs());
  const { started, logged } = setup(`${READY}
    console.error('key ${'k'.repeat(43)}=', process.env.GIVEN, process.env.HV_PRIVATE);
    console.log('x'.repeat(70000) + '\\nnot json\\n[]');
    say({ event: 'status', handshake: '2025-01-01T07:00:00+07:00', rx: 5, tx: 6 });
    say({ event: 'ready', http: '127.0.0.1:9' });
    say({ event: 'status', handshake: '2025-01-01T07:01:00+07:00', rx: 'many' });
    say({ event: 'error', code: 'handshake' });`);
  const sidecar = await started;
  onTestFinished(sidecar.stop);
  const status = { handshakeAt: '2025-01-01T00:01:00.000Z', rx: 5, tx: 6, lastError: 'handshake' };
  await expect.poll(sidecar.status, PATIENCE).toEqual(status);
  await expect.poll(() => logged.join(), PATIENCE).toContain('key [disamarkan] 1 undefined');
  assert.equal(sidecar.port, 8123);
});

test('a program that will not stop is killed', async () => {
  const { started, timers } = setup(`process.on('SIGTERM', () => {}); setInterval(() => {}, 1000); ${READY}`);
  const sidecar = await started;
  const exited = new Promise<SidecarEvent>((resolve) => sidecar.onEvent(resolve));
  const stopped = sidecar.stop();
  await timers.advanceAsync(4_999);
  assert.ok(sidecar.alive());
  await timers.advanceAsync(1);
  await stopped;
  assert.deepEqual([await exited, sidecar.alive()], [{ type: 'exit', code: null, signal: 'SIGKILL' }, false]);
});
