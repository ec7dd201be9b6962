// Runs one tunnel program: hands it its configuration, follows what it says, and stops it.
import { createEvent, type Unsubscribe } from '../../../../shared/base/event';
import { createQuietLog } from '../../../base/limits/quiet-log';
import type { Logger } from '../../../base/logging/log';
import { withTimeLimit } from '../../../base/timing/time-limit';
import { systemTimers, type Timers } from '../../../base/timing/timers';
import { SidecarStartError } from '../errors/network-error';
import { LOCAL_HOST, type LocalProxy, makeLocalLogin } from './local-proxy';
import { parseSidecarLine, readLines, type SidecarLine, scrub } from './sidecar-lines';
import { ensureVersion, runTunnelCommand, type TunnelCommand } from './tunnel-command';

export type TunnelStatus = {
  readonly handshakeAt: string | null;
  readonly rx: number;
  readonly tx: number;
  readonly lastError: string | null;
};
export type SidecarEvent =
  | { type: 'status'; status: TunnelStatus }
  | { type: 'error'; code: string }
  | { type: 'exit'; code: number | null; signal: string | null };
export type SidecarHandle = LocalProxy & {
  readonly pid: number | null;
  status(): TunnelStatus;
  alive(): boolean;
  onEvent(listener: (event: SidecarEvent) => void): Unsubscribe;
  stop(): Promise<void>;
};
export type SidecarOptions = {
  cmd: TunnelCommand;
  /** In the stored form. */
  config: string;
  log: Logger;
  readyTimeoutMs?: number;
  stopTimeoutMs?: number;
  timers?: Timers;
};

const SIGNAL_WAIT_MS = 2_000;
const START_ERRORS = ['config', 'listen', 'handshake', 'internal'] as const;

function startErrorOf(code: string): SidecarStartError {
  const kind = START_ERRORS.find((known) => known === code);
  return new SidecarStartError(kind ?? 'internal', `sidecar: ${kind ?? 'galat'}`);
}

/** Throws a `SidecarStartError`, and then leaves no process behind. */
export async function startSidecar(options: SidecarOptions): Promise<SidecarHandle> {
  await ensureVersion(options.cmd, options.log, options.timers);
  return spawnSidecar(options);
}

async function spawnSidecar(options: SidecarOptions): Promise<SidecarHandle> {
  const { cmd, config, log, readyTimeoutMs = 20_000, stopTimeoutMs = 3_000, timers = systemTimers } = options;
  const quietLog = createQuietLog(log, timers.monotonicMs);
  const events = createEvent<SidecarEvent>((err) => log.error('pendengar sidecar gagal', { err }));
  const login = makeLocalLogin();
  let status: TunnelStatus = Object.freeze({ handshakeAt: null, rx: 0, tx: 0, lastError: null });
  let isReady = false;
  let isAlive = true;
  let endStart = (_outcome: number | SidecarStartError) => {};
  const started = new Promise<number | SidecarStartError>((resolve) => {
    endStart = resolve;
  });

  function take(line: SidecarLine | null) {
    if (line?.event === 'not_json') quietLog.warn('json', 'baris stdout sidecar bukan JSON; diabaikan');
    if (line?.event === 'ready') {
      isReady = true;
      endStart(line.port ?? new SidecarStartError('protocol', 'alamat proxy sidecar tidak sah'));
    }
    if (line?.event === 'status') {
      const { handshakeAt, rx, tx } = line;
      status = Object.freeze({ ...status, handshakeAt, rx: rx ?? status.rx, tx: tx ?? status.tx });
      events.emit({ type: 'status', status });
    }
    if (line?.event === 'error') {
      const { code } = line;
      quietLog.warn(`error:${code}`, 'sidecar melaporkan galat', { errCode: code });
      if (!isReady) return endStart(startErrorOf(code));
      status = Object.freeze({ ...status, lastError: code });
      events.emit({ type: 'error', code });
    }
  }

  const child = await runTunnelCommand(cmd, ['--listen', `${LOCAL_HOST}:0`]);
  // Secrets go by the input: every user of this computer can read a command line.
  child.stdin.write(`${JSON.stringify({ config, proxyUser: login.username, proxyPass: login.password })}\n`);
  readLines(child.stdout, (line) => {
    if (line === null) quietLog.warn('long', 'baris stdout sidecar terlalu panjang; diabaikan');
    else take(parseSidecarLine(line));
  });
  readLines(child.stderr, (line) => quietLog.debug('stderr', 'sidecar stderr', { line: scrub(line ?? '') }));
  // Its last line, which says why it ends, may be read after its exit but never after this.
  child.once('close', () => endStart(new SidecarStartError('exited', 'sidecar keluar sebelum siap')));
  const exited = new Promise<void>((resolve) =>
    child.once('exit', (code, signal) => {
      isAlive = false;
      resolve();
      if (!isReady) return;
      log.info('sidecar berhenti', { exitCode: code, signal });
      events.emit({ type: 'exit', code, signal });
    }),
  );

  const tooLate = () => new SidecarStartError('timeout', 'sidecar tidak siap dalam batas waktu');
  const port = await withTimeLimit(timers, readyTimeoutMs, started, tooLate);
  if (typeof port !== 'number' || !isAlive) {
    child.stdin.destroy();
    child.kill('SIGKILL');
    throw typeof port === 'number' ? new SidecarStartError('exited', 'sidecar keluar sebelum siap') : port;
  }
  log.info('sidecar siap', { pid: child.pid });

  return Object.freeze({
    pid: child.pid ?? null,
    host: LOCAL_HOST,
    port,
    ...login,
    status: () => status,
    alive: () => isAlive,
    onEvent: events.on,
    async stop() {
      const steps = [
        [() => child.stdin.end(), stopTimeoutMs],
        [() => child.kill('SIGTERM'), SIGNAL_WAIT_MS],
        [() => child.kill('SIGKILL'), SIGNAL_WAIT_MS],
      ] as const;
      for (const [urge, waitMs] of steps) {
        if (!isAlive) return;
        urge();
        await withTimeLimit(timers, waitMs, exited, () => {});
      }
    },
  });
}
