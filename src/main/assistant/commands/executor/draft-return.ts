// Gives a draft back over which a message could not be typed to its end: the application died, or the page went away.

import type { HeldDraft } from '../../automation/composer/draft-safe';
import { errorName } from '../../automation/errors';
import type { AutomationFrame } from './automation-frame';
import type { ExecutorDeps } from './executor-deps';

const LIMIT_MS = 120_000;

export function createDraftReturn({ registry, adapters, draftSafe, now, log }: ExecutorDeps, frame: AutomationFrame) {
  /** Answers whether it is back. */
  return async function returnDraft(held: HeldDraft): Promise<boolean> {
    const { commandId, serviceId } = held;
    const service = registry.get(serviceId);
    const adapter = service?.enabled ? await adapters.get(service.type)?.() : undefined;
    if (!service || !adapter?.returnDraft) return false;
    const timing = { signal: AbortSignal.timeout(LIMIT_MS), deadline: now() + LIMIT_MS };
    try {
      await frame.withDriver(timing, {
        service,
        exclusive: { type: 'message.send', adapter, neverReloads: true },
        work: (driver, context) => adapter.returnDraft!(driver, held, context),
      });
      draftSafe.forget(commandId);
      log.info('draf pengguna yang tertinggal dikembalikan', { id: serviceId });
      return true;
    } catch (error) {
      log.warn('draf pengguna belum bisa dikembalikan', { id: serviceId, error: errorName(error) });
      return false;
    }
  };
}
