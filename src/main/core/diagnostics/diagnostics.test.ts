import assert from 'node:assert/strict';
import { EventEmitter } from 'node:events';
import {
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, test, vi } from 'vitest';
import type { FetchOptions, FetchResponse } from '../../../host/api';
import type { TelemetryInput } from '../../../shared/app/telemetry-contract';
import { createManualTimers } from '../../../testing/fixtures/manual-timers';
import { createMemoryHost, type MemoryHostOptions } from '../../../testing/memory-host/memory-host';
import { nullLogger } from '../../base/logging/logger';
import { createSettingsService } from '../../base/settings/settings-service';
import { createDiagnostics } from './diagnostics';

const NOON = Date.UTC(2030, 0, 1, 12);
const MINUTE_MS = 60_000;
const WHATSAPP = { id: 'whatsapp-00000a', type: 'whatsapp' };
const folders: string[] = [];
afterEach(async () => {
  // A last note may still be on its way.
  for (const folder of folders.splice(0)) await rm(folder, { recursive: true, maxRetries: 5 });
});

type Options = MemoryHostOptions & {
  /** Of an earlier run. This one gets a copy, since a write of the earlier one can still be under way. */
  userData?: string;
  settings?: object;
  wasChatUsed?: boolean;
  isPrivacyActive?: boolean;
};

function setup({ settings: stored = {}, wasChatUsed = false, isPrivacyActive = false, ...hostOptions }: Options = {}) {
  const userData = mkdtempSync(join(tmpdir(), 'diagnostics-'));
  folders.push(userData);
  const isWritten = (name: string) => !name.includes('.tmp-');
  if (hostOptions.userData) cpSync(hostOptions.userData, userData, { recursive: true, filter: isWritten });
  const place = (...names: string[]) => join(userData, ...names);
  writeFileSync(place('settings.json'), JSON.stringify({ language: 'en', ...stored }));

  const host = createMemoryHost({ ...hostOptions, userData });
  const timers = createManualTimers();
  const settings = createSettingsService({ path: place('settings.json'), log: nullLogger, timers });
  const faults = new EventEmitter();
  const uploads: Array<{ count: number; atMinute: number; end: (status: number) => void; signal: AbortSignal }> = [];
  let restarts = 0;
  let stalledMs = 0;

  const diagnostics = createDiagnostics({
    host,
    fetch: (_address: string, { body, signal }: FetchOptions = {}) =>
      new Promise((resolve) => {
        const end = (status: number) =>
          resolve({ status, header: () => null, body: (async function* () {})() } as unknown as FetchResponse);
        const count = JSON.parse(String(body)).events.length;
        uploads.push({ count, atMinute: timers.monotonicMs() / MINUTE_MS, end, signal: signal as AbortSignal });
      }),
    userData,
    logsFolder: place('logs'),
    settings,
    faults,
    environment: {},
    isTest: false,
    account: { apiOrigin: 'https://api.halvana.example', accessToken: async () => 'secret' },
    services: () => [WHATSAPP, { id: 'whatsapp-00000b', type: 'whatsapp' }],
    ownerState: () => 'ok',
    signIns: () => ({}),
    selectors: () => ({ whatsapp: '1', telegram: '2' }),
    wasChatUsed: () => wasChatUsed,
    dialogGate: { closed: () => isPrivacyActive, onChange: () => () => {} },
    restart: () => restarts++,
    timers: { ...timers, monotonicMs: () => timers.monotonicMs() + stalledMs },
    now: () => NOON + timers.monotonicMs(),
    random: () => 0.5,
    log: nullLogger,
  });
  return {
    userData,
    place,
    host,
    timers,
    settings,
    faults,
    uploads,
    diagnostics,
    restarts: () => restarts,
    stall(ms: number) {
      stalledMs += ms;
    },
    begin({ isUserTold = true } = {}) {
      diagnostics.watchRun();
      diagnostics.start();
      if (isUserTold) diagnostics.noteNoticeShown();
    },
    /** What waits on the disk after the end, without what all events have in common. */
    async recorded() {
      diagnostics.stop();
      const { events } = JSON.parse(readFileSync(place('telemetry-queue.json'), 'utf8'));
      return events.map(
        ({ at, session_id, app_version, platform, arch, channel, ...own }: Record<string, unknown>) => own,
      );
    },
  };
}
const settle = () => new Promise((resolve) => setImmediate(resolve));
const hang = (durationMs: number): TelemetryInput => ({ kind: 'main_hang', duration_ms: durationMs });
const START = { kind: 'session_start', uptime_s: 0 };

test('a run that ended suddenly is told by the next one, soon after its start', async () => {
  const first = setup();
  first.begin(); // and then it is killed
  const second = setup({ userData: first.userData });
  second.begin();
  await second.timers.advanceAsync(2 * MINUTE_MS);
  assert.deepEqual([second.uploads.length, second.uploads[0]?.count], [1, 2]);
  assert.deepEqual(await second.recorded(), [{ kind: 'unclean_exit', target_version: '0.1.0' }, START]);

  rmSync(second.place('telemetry-queue.json'));
  const third = setup({ userData: second.userData });
  third.begin();
  await third.timers.advanceAsync(14 * MINUTE_MS);
  assert.equal(third.uploads.length, 0); // nothing is urgent
  assert.deepEqual(await third.recorded(), [START]);

  writeFileSync(third.place('running.json'), '{"version":"../x"}');
  rmSync(third.place('telemetry-queue.json'));
  const fourth = setup({ userData: third.userData });
  fourth.begin();
  assert.equal(JSON.parse(readFileSync(fourth.place('running.json'), 'utf8')).version, '0.1.0');
  assert.deepEqual(await fourth.recorded(), [START]);
});

test('the first reports wait until the user could read that they are sent', async () => {
  const { begin, timers, uploads, diagnostics } = setup();
  begin({ isUserTold: false });
  await timers.advanceAsync(20 * MINUTE_MS);
  assert.equal(uploads.length, 0);
  diagnostics.noteNoticeShown();
  await timers.advanceAsync(15 * MINUTE_MS);
  assert.equal(uploads.length, 1);
});

test('a quit that was held back is not the end; the real one is, and what breaks then is no news', async () => {
  const { host, begin, place, diagnostics, recorded } = setup();
  const letGo = host.app.onQuitting((request) => request.prevent());
  begin();
  host.app.quit();
  assert.ok(existsSync(place('running.json')));
  letGo();
  host.app.quit();
  assert.ok(!existsSync(place('running.json')));
  diagnostics.record(hang(6_000));
  diagnostics.record({ kind: 'main_exception', error_class: 'TypeError' });
  assert.deepEqual(await recorded(), [START, { kind: 'main_exception', error_class: 'TypeError' }]);

  const update = setup();
  update.begin();
  update.host.app.quit();
  update.diagnostics.resumeAfterUpdate(); // the installation failed
  assert.ok(existsSync(update.place('running.json')));
});

test('tells what broke by its kind, and nothing of pages that are not ours', async () => {
  const { host, begin, recorded, timers } = setup();
  begin();
  const pageOf = async (partition: string, address: string) => {
    const { page } = host.createView({ partition });
    await page.load(address);
    return host.drive.page(page);
  };
  const service = await pageOf(`persist:svc-${WHATSAPP.id}`, 'https://web.whatsapp.com/');
  service.unresponsive();
  timers.advance(3_000);
  service.unresponsive();
  timers.advance(1_000);
  service.responsive();
  service.crash('oom');
  (await pageOf('', 'app://hv/index.html')).crash('crashed');
  (await pageOf('', 'app://liveview/liveview.html')).crash('crashed');
  (await pageOf('', 'app://hv/index.html')).crash('clean-exit');
  (await pageOf('', 'https://app.example/hv')).crash('crashed');
  host.drive.processGone('GPU', 'killed');
  host.drive.processGone('Audio Service', 'crashed');
  host.drive.processGone('GPU', 'memory-eviction');

  const gone = (reason: string) => ({ reason, exit_code: 1 });
  assert.deepEqual(await recorded(), [
    START,
    { kind: 'unresponsive', service_type: 'whatsapp', duration_ms: 4_000 },
    { kind: 'renderer_gone', ...gone('oom'), service_type: 'whatsapp' },
    { kind: 'renderer_gone', ...gone('crashed'), service_type: 'ui' },
    { kind: 'renderer_gone', ...gone('crashed'), service_type: 'liveview' },
    { kind: 'gpu_gone', ...gone('killed') },
    { kind: 'child_gone', ...gone('crashed'), child_type: 'Audio_Service' },
  ]);
});

test('notices when the core stood still, but not when the computer slept', async () => {
  const { host, begin, recorded, timers, stall } = setup();
  begin();
  const tickAfter = (ms: number) => {
    stall(ms);
    timers.advance(1_000);
  };
  tickAfter(4_500);
  tickAfter(7_000);
  tickAfter(45 * MINUTE_MS);
  host.drive.power('suspended');
  tickAfter(10_000);
  stall(10_000);
  host.drive.power('resumed');
  timers.advance(1_000);
  assert.deepEqual(await recorded(), [START, hang(7_000)]);
});

test('errors that pile up make it offer a restart, at most every ten minutes', async () => {
  const { host, begin, faults, timers, restarts } = setup({ answerMessageBox: () => 0 });
  begin();
  const fail = async (kind: string) => {
    for (let count = 0; count < 3; count++) faults.emit(kind, new TypeError('private'));
    await settle();
  };
  await fail('unhandledRejection');
  assert.equal(host.drive.messageBoxes.length, 0);
  await fail('uncaughtException');
  assert.deepEqual([host.drive.messageBoxes.length, restarts()], [1, 1]);
  timers.advance(MINUTE_MS);
  await fail('uncaughtException');
  assert.equal(host.drive.messageBoxes.length, 1);
  timers.advance(10 * MINUTE_MS);
  await fail('uncaughtException');
  assert.equal(host.drive.messageBoxes.length, 2);

  const hidden = setup({ isPrivacyActive: true });
  hidden.begin();
  for (let count = 0; count < 3; count++) hidden.faults.emit('uncaughtException', 'text');
  await settle();
  assert.equal(hidden.host.drive.messageBoxes.length, 0);
});

test('a long queue leaves in batches with pauses between them', async () => {
  const { begin, diagnostics, timers, uploads } = setup();
  begin();
  for (let count = 0; count < 99; count++) diagnostics.record(hang(count));
  await timers.advanceAsync(2_000);
  assert.equal(uploads.length, 1);
  for (let count = 0; count < 40; count++) {
    uploads.at(-1)?.end(200);
    await timers.advanceAsync(MINUTE_MS);
  }
  assert.deepEqual(
    uploads.map(({ count, atMinute }) => [count, Math.round(atMinute)]),
    [
      [50, 0],
      [50, 5],
    ],
  );
  assert.deepEqual(
    [diagnostics.status().queued, diagnostics.status().lastUploadAt?.slice(0, 16)],
    [0, '2030-01-01T12:05'],
  );
});

test('switched off, it forgets everything, whatever is on its way', async () => {
  const { begin, diagnostics, timers, uploads, settings } = setup();
  const queued: number[] = [];
  begin();
  diagnostics.onChange((status) => queued.push(status.queued));
  await timers.advanceAsync(15 * MINUTE_MS);
  assert.equal(uploads.length, 1);
  assert.equal(diagnostics.setEnabled(false).enabled, false);
  assert.equal(settings.get().diagnostics?.telemetry, false);
  assert.ok(uploads[0]!.signal.aborted);
  uploads[0]!.end(200);
  diagnostics.record(hang(6_000));
  await settle();
  assert.deepEqual([diagnostics.status().queued, diagnostics.status().lastUploadAt, queued.at(-1)], [0, null, 0]);

  const off = setup({ settings: { diagnostics: { telemetry: false } } });
  off.begin();
  assert.equal(off.diagnostics.status().queued, 0);
});

function writeDumps(place: (...names: string[]) => string, count: number) {
  const folder = place('crashDumps', 'completed');
  mkdirSync(join(folder, 'too', 'deep'), { recursive: true });
  for (let index = 0; index < count; index++) {
    for (const ending of ['dmp', 'meta']) {
      writeFileSync(join(folder, `${index}.${ending}`), '');
      utimesSync(join(folder, `${index}.${ending}`), index, index);
    }
  }
  writeFileSync(join(folder, 'too', 'deep', 'x.dmp'), '');
  return () => readdirSync(folder).filter((name) => name !== 'too');
}
const exportAll = { includeMinidumps: true, includeChatMinidumps: true };

test('a problem report holds logs, facts without names, and crash dumps only with consent', async () => {
  const settings = { lock: { services: [WHATSAPP.id] }, network: { defaultProfileId: 'office' } };
  const { place, diagnostics } = setup({ wasChatUsed: true, settings });
  writeDumps(place, 7);
  mkdirSync(place('logs'));
  for (const name of ['main.log', 'main.old.log', 'other.txt']) writeFileSync(place('logs', name), name);

  const first = await diagnostics.exportReport({ includeMinidumps: true });
  const both = [diagnostics.exportReport(exportAll), diagnostics.exportReport(exportAll)];
  await assert.rejects(both[1]!, { code: 'not_ready' });
  const second = await both[0]!;
  assert.match(first.dir, /Halvana report 2030-01-0\d$/);
  assert.equal(second.dir, `${first.dir} (2)`);
  assert.deepEqual(readdirSync(first.dir).sort(), ['info.json', 'main.log', 'main.old.log']);
  assert.deepEqual(readdirSync(join(second.dir, 'crash')).sort(), ['2.dmp', '3.dmp', '4.dmp', '5.dmp', '6.dmp']);

  const text = readFileSync(join(first.dir, 'info.json'), 'utf8');
  assert.doesNotMatch(text, /00000a|office/);
  const info = JSON.parse(text);
  assert.deepEqual(info.services, { count: 2, byType: { whatsapp: 2 } });
  assert.deepEqual(info.selectorVersions, { whatsapp: '1' });
  assert.deepEqual([info.settings.lock.lockedServices, info.settings.network.defaultProfile], [1, true]);
});

test('a report that cannot be written says so', async () => {
  const { place, diagnostics } = setup();
  writeFileSync(place('documents'), 'not a folder');
  await assert.rejects(diagnostics.exportReport(exportAll), { code: 'storage_failed', message: /Check disk space/ });
});

test('few crash dumps are kept, and a wipe leaves none', async () => {
  const { place, begin, diagnostics } = setup();
  const names = writeDumps(place, 7);
  begin();
  await vi.waitFor(() => assert.deepEqual([names().length, names().includes('1.meta')], [10, false]), 10_000);
  await diagnostics.clearLocalData();
  assert.deepEqual([names(), existsSync(place('telemetry-queue.json'))], [[], false]);
  assert.ok(existsSync(place('running.json'))); // this run goes on
});
