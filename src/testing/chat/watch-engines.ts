// Real engines, which a test can get hold of, or keep from starting.
import { nullLogger } from '../../main/base/logging/logger';
import { systemTimers } from '../../main/base/timing/timers';
import type { EngineFactory, EngineHost } from '../../main/chat/engine/contract';
import { createEngineFactory } from '../../main/chat/engine/engine-factory';
import { ENGINE_FILE } from './engine-process';

export function watchEngines() {
  const engines: EngineHost[] = [];
  const control = { isBroken: false, beforeCall: (_engine: EngineHost, _method: string) => {} };
  const start = createEngineFactory({
    binary: () => ({ available: true, path: ENGINE_FILE, sha256: '' }),
    log: nullLogger,
    timers: systemTimers,
  });
  const engineFactory: EngineFactory = async (handlers) => {
    if (control.isBroken) return { ok: false, reason: 'spawn_failed' };
    const started = await start(handlers);
    if (!started.ok) return started;
    const { host } = started;
    engines.push(host);
    const call: EngineHost['call'] = (method, params, options) => {
      control.beforeCall(host, method);
      return host.call(method, params, options);
    };
    return { ok: true, host: { ...host, call } };
  };
  return { engines, control, engineFactory };
}
