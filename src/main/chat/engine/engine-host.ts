// One running engine: its process, and the client that speaks with it.
import { errName } from '../../../shared/base/error-name';
import type { Logger } from '../../base/logging/log';
import { withTimeLimit } from '../../base/timing/time-limit';
import type { Timers } from '../../base/timing/timers';
import type { EngineExit, EngineHandlers, EngineHost } from './contract';
import type { EngineProcess } from './engine-process';
import { createRpcClient } from './rpc-client';

const ENGINE_STOP_GRACE_MS = 2_000;
const ENGINE_KILL_WAIT_MS = 500;

export function createEngineHost(
  engine: EngineProcess,
  { onEvent, onTokenGet, onExit }: EngineHandlers,
  { log, timers }: { log: Logger; timers: Timers },
): EngineHost {
  let hasProtocolError = false;
  let hasExited = false;
  let stopping: Promise<void> | null = null;

  const client = createRpcClient({
    transport: engine,
    onEvent,
    onTokenGet,
    onProtocolError(kind) {
      hasProtocolError = true;
      log.warn('engine HV Chat dimatikan: baris tidak sah', { class: 'engine_protocol_error', kind });
      engine.kill();
    },
    timers,
    log,
  });
  const exited = new Promise<void>((resolve) => {
    engine.onExit((exit: EngineExit) => {
      hasExited = true;
      client.close();
      resolve();
      const isOurs = hasProtocolError && exit.cause === 'exit';
      try {
        onExit(isOurs ? { ...exit, cause: 'protocol_error' } : exit);
      } catch (error) {
        log.warn('penangan keluar engine HV Chat melempar error', { err: errName(error) });
      }
    });
  });

  async function end() {
    if (hasExited) return;
    void client.call('shutdown', {}, { timeoutMs: ENGINE_STOP_GRACE_MS });
    engine.close();
    const isLate = await withTimeLimit(
      timers,
      ENGINE_STOP_GRACE_MS,
      exited.then(() => false),
      () => true,
    );
    if (!isLate) return;
    log.warn('engine HV Chat tidak keluar tepat waktu; dipaksa');
    engine.kill();
    await withTimeLimit(timers, ENGINE_KILL_WAIT_MS, exited, () => {});
  }

  return Object.freeze({
    call: client.call,
    kill() {
      if (!hasExited) engine.kill();
    },
    stop: () => (stopping ??= end()),
  });
}
