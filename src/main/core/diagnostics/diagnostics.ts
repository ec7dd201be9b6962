// The application's record of its own health: it notices runs that ended suddenly, collects anonymous events about what
// broke, offers a restart when errors pile up, and writes problem reports.
import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import type { Host, Session } from '../../../host/api';
import type { DiagnosticsStatus } from '../../../shared/app/diagnostics-status';
import { effectiveUpdateChannel, resolveDiagnosticsSettings } from '../../../shared/app/settings';
import { TELEMETRY_LIMITS, type TelemetryHeader, type TelemetryInput } from '../../../shared/app/telemetry-contract';
import { createEndings } from '../../../shared/base/endings';
import { errName } from '../../../shared/base/error-name';
import { createEvent } from '../../../shared/base/event';
import { resolveLang } from '../../../shared/base/language';
import type { Logger } from '../../base/logging/log';
import type { SettingsService } from '../../base/settings/settings-service';
import type { Timers } from '../../base/timing/timers';
import type { DialogGate } from '../../services/permissions/gated-dialog';
import { followCleanExits } from './clean-exit';
import { pruneMinidumps } from './crash-dumps';
import { errorClassOf } from './error-class';
import { type FaultSource, followFaults } from './faults';
import { telemetryOsVersion } from './os-version';
import { createProblemReports } from './problem-reports';
import { type KnownService, watchProcesses } from './process-watch';
import { buildReportInfo, type ReportFacts } from './report-info';
import { createRestartOffer } from './restart-offer';
import { createRunMarker, type PreviousRun } from './run-marker';
import { createTelemetry } from './telemetry';
import { TelemetryQueue } from './telemetry-queue';
import { type TelemetryAccount, uploadTelemetry } from './telemetry-upload';
import { createDiagnosticsTestHook } from './test-hook';
import { resolveUploadInterval } from './upload-pace';
import { createWatchdog } from './watchdog';

/** Processes and pages end and stall while the application quits. */
const QUIT_NOISE: ReadonlyArray<TelemetryInput['kind']> = [
  'renderer_gone',
  'gpu_gone',
  'child_gone',
  'unresponsive',
  'main_hang',
];

export type DiagnosticsDeps = {
  host: Pick<Host, 'app' | 'power' | 'dialogs' | 'shell'>;
  fetch: Session['fetch'];
  userData: string;
  logsFolder: string;
  settings: Pick<SettingsService, 'get' | 'update' | 'onChange' | 'loadProblem'>;
  faults: FaultSource;
  environment: Readonly<Record<string, string | undefined>>;
  /** Never in a release. */
  isTest: boolean;
  account: TelemetryAccount;

  // Read at the moment of use: diagnostics exist before everything that they tell about.
  services: () => readonly KnownService[];
  ownerState: () => unknown;
  signIns: () => ReportFacts['signIns'];
  /** From service type to the version of what automates its pages. */
  selectors: () => Readonly<Record<string, string>>;
  /** The built-in chat was in use on this computer at some time. */
  wasChatUsed: () => boolean;
  /** While it is closed, nothing on the screen may name the application. */
  dialogGate: DialogGate;
  restart: () => void;

  timers: Timers;
  /** The time of day. */
  now?: () => number;
  random?: () => number;
  log: Logger;
};
export type Diagnostics = ReturnType<typeof createDiagnostics>;

export function createDiagnostics(deps: DiagnosticsDeps) {
  const { host, userData, settings, services, selectors, timers, now = Date.now, log } = deps;
  const { fetch, account, dialogGate, restart, logsFolder } = deps;
  const { app } = host;
  const run = { sessionId: randomUUID(), version: app.version, startedAt: new Date(now()).toISOString() };
  const marker = createRunMarker(join(userData, 'running.json'));
  const changed = createEvent<DiagnosticsStatus>((err) =>
    log.warn('pendengar status telemetri gagal', { name: errName(err) }),
  );
  const undo = createEndings();
  const testHook = deps.isTest ? createDiagnosticsTestHook(log) : null;
  let previousRun: PreviousRun | null = null;
  let isQuitting = false;
  let isStopped = false;
  let isChangePending = false;
  let isNoticeShown = false;

  const lang = () => resolveLang(settings.get().language, app.locale);
  // Who cannot be asked has not agreed: the file may hold a no.
  const isOn = () => settings.loadProblem() !== 'unreadable' && resolveDiagnosticsSettings(settings.get()).telemetry;

  /** Nothing leaves this computer before its user could read that it does. */
  const isUserTold = () =>
    isNoticeShown || queue.lastUploadAt !== null || resolveDiagnosticsSettings(settings.get()).telemetryNoticeSeen;

  const queue = new TelemetryQueue({
    path: join(userData, 'telemetry-queue.json'),
    onError: (err) => log.warn('antrean telemetri tidak terbaca/tertulis', { name: errName(err) }),
    timers,
  });
  const telemetry = createTelemetry({
    queue,
    isOn,
    mayUpload: isUserTold,
    telemetryCommon: () => ({
      at: new Date(now()).toISOString(),
      session_id: run.sessionId,
      app_version: app.version,
      platform: app.platform,
      arch: app.arch as TelemetryHeader['arch'], // any other makes the event invalid
      os_version: telemetryOsVersion(app.osVersion),
      channel: effectiveUpdateChannel(settings.get()),
    }),
    upload: (events, signal) => uploadTelemetry({ fetch, account, now }, events, signal),
    intervalMs: resolveUploadInterval(deps),
    onChanged: tellChange,
    timers,
    now,
    random: deps.random ?? Math.random,
    log,
  });
  const restartOffer = createRestartOffer({ dialogGate, restart, timers, log, dialogs: host.dialogs, lang });
  const watchdog = createWatchdog({
    timers,
    power: host.power,
    onHang(durationMs) {
      log.warn('event loop proses main tertahan', { duration_ms: durationMs });
      record({ kind: 'main_hang', duration_ms: durationMs });
    },
  });
  const reports = createProblemReports({
    logsFolder,
    log,
    shell: testHook?.shell ?? host.shell,
    documentsDir: () => app.folder('documents'),
    crashDumpsDir,
    mayDumpsHoldChat,
    describe: (at) => buildReportInfo({ app, settings: settings.get(), status: status(), at, ...readFacts() }),
    lang,
    now,
  });

  function record(event: TelemetryInput): void {
    if (isStopped || (isQuitting && QUIT_NOISE.includes(event.kind))) return;
    telemetry.record(event);
  }

  function status(): DiagnosticsStatus {
    return {
      available: true,
      enabled: isOn(),
      queued: queue.size,
      lastUploadAt: queue.lastUploadAt,
      selectors: selectors(),
      minidumpsHoldChat: mayDumpsHoldChat(),
    };
  }

  /** Any number of changes in one turn are one piece of news. */
  function tellChange() {
    if (isChangePending) return;
    isChangePending = true;
    queueMicrotask(() => {
      isChangePending = false;
      if (!isStopped) changed.emit(status());
    });
  }

  function mayDumpsHoldChat(): boolean {
    try {
      return deps.wasChatUsed();
    } catch {
      return true;
    }
  }

  function crashDumpsDir(): string | null {
    try {
      return app.folder('crashDumps');
    } catch {
      return null;
    }
  }

  /** A report is wanted just when something is broken, so it goes on without what cannot be read. */
  function readFacts(): Pick<ReportFacts, 'serviceTypes' | 'ownerState' | 'signIns'> {
    try {
      const serviceTypes = services().map(({ type }) => type);
      return { serviceTypes, ownerState: deps.ownerState(), signIns: deps.signIns() };
    } catch (err) {
      log.warn('bahan info laporan tidak lengkap', { name: errName(err) });
      return { serviceTypes: [], ownerState: null, signIns: {} };
    }
  }

  function markRun() {
    isQuitting = false;
    try {
      marker.write(run);
    } catch (err) {
      const name = errName(err);
      log.warn('penanda sesi tidak bisa ditulis; keluar tidak bersih sesi ini tidak terdeteksi', { name });
    }
  }

  function markCleanExit() {
    if (isQuitting) return;
    isQuitting = true;
    try {
      marker.remove();
    } catch (err) {
      log.warn('penanda sesi tidak bisa dihapus', { name: errName(err) });
    }
  }

  /** The only way to switch it: a general change of the settings leaves this one alone. */
  function setEnabled(isWanted: boolean): DiagnosticsStatus {
    settings.update({ diagnostics: { telemetry: isWanted } });
    return status();
  }

  return Object.freeze({
    record,
    status,
    setEnabled,
    onChange: changed.on,
    ...reports,

    /** Call it as early as possible: how this run ends is noticed from here on. */
    watchRun(): void {
      previousRun = marker.readPrevious();
      markRun();
      if (previousRun.ended === 'suddenly') record({ kind: 'unclean_exit', target_version: previousRun.version });
      if (previousRun.ended === 'unknown') {
        log.warn('penanda sesi sebelumnya rusak; keluar tidak bersih tanpa versi tidak dilaporkan');
      }
      undo.add(
        followFaults(deps.faults, (error, kind) => {
          record({ kind: 'main_exception', error_class: errorClassOf(error) });
          if (kind === 'uncaughtException' && !isQuitting) restartOffer.noteError();
        }),
        watchProcesses({ app, services, record, timers }),
        followCleanExits(host, markCleanExit),
      );
    },

    start(): void {
      telemetry.start();
      record({ kind: 'session_start' });
      watchdog.start(); // the start itself may keep the core busy for long
      let wasOn = isOn();
      undo.add(
        watchdog.stop,
        settings.onChange(() => {
          if (isOn() === wasOn) return;
          wasOn = isOn();
          if (!wasOn) telemetry.discard();
          tellChange();
        }),
      );
      void pruneMinidumps(crashDumpsDir(), TELEMETRY_LIMITS.minidumpsKept).then(
        (count) => count > 0 && log.info('minidump lama dibersihkan', { count }),
        (err) => log.warn('minidump gagal dihapus', { name: errName(err) }),
      );
      testHook?.publish({
        status,
        record,
        setEnabled,
        exportReport: reports.exportReport,
        events: () => queue.peek(queue.size),
        uploadNow: telemetry.uploadNow,
        previousRun: () => previousRun,
        sessionId: run.sessionId,
      });
    },

    stop(): void {
      markCleanExit();
      isStopped = true;
      undo.endAll();
      telemetry.stop();
    },

    hasCrashedBefore: () => previousRun?.ended === 'suddenly',

    /** The window shows the notice about the reports. */
    noteNoticeShown(): void {
      isNoticeShown = true;
    },

    /** The installer wanted the application to end, and then it ran on. */
    resumeAfterUpdate: markRun,

    /** This run stays watched: its marker tells nothing about a person. */
    async clearLocalData(): Promise<void> {
      try {
        telemetry.wipe();
      } finally {
        tellChange();
        await pruneMinidumps(crashDumpsDir(), 0);
      }
      log.info('data diagnostik lokal dihapus');
    },
  });
}
