// Starts an engine, after a look at the file that is about to run.
import type { Logger } from '../../base/logging/log';
import type { Timers } from '../../base/timing/timers';
import type { EngineFactory, EngineLocation } from './contract';
import { checkEngineIntegrity } from './engine-location';

export type EngineFactoryDeps = { binary: () => EngineLocation; log: Logger; timers: Timers };

export function createEngineFactory({ binary, log, timers }: EngineFactoryDeps): EngineFactory {
  let hasWarned = false;

  return async (handlers) => {
    const location = binary();
    if (!location.available) return { ok: false, reason: 'unavailable' };
    // Only who chats needs the code that runs an engine.
    const [{ spawnEngineProcess }, { createEngineHost }] = await Promise.all([
      import('./engine-process'),
      import('./engine-host'),
    ]);
    const integrity = await checkEngineIntegrity(location.path, location.sha256);
    if (integrity === 'unreadable') {
      log.warn('hvchat-engine tidak terbaca untuk diperiksa; dicoba lagi');
      return { ok: false, reason: 'spawn_failed' };
    }
    if (integrity !== 'ok') {
      if (!hasWarned) log.warn('hvchat-engine ditolak: sidik SHA-256 ≠ build; tidak dijalankan', { reason: integrity });
      hasWarned = true;
      return { ok: false, reason: 'integrity' };
    }
    hasWarned = false;
    if (handlers.mayStart?.() === false) return { ok: false, reason: 'spawn_failed' };
    const engine = spawnEngineProcess(location.path, { log, timers });
    if (!engine) return { ok: false, reason: 'spawn_failed' };
    return { ok: true, host: createEngineHost(engine, handlers, { log, timers }) };
  };
}
