// Gives back the drafts over which the application died while it typed a message.

import type { HeldDraft } from '../../automation/composer/draft-safe';
import { errorName } from '../../automation/errors';
import type { AutomationFrame } from './automation-frame';
import type { ExecutorDeps } from './executor-deps';

const LIMIT_MS = 120_000;

export function createDraftReturn({ registry, adapters, draftSafe, now, log }: ExecutorDeps, frame: AutomationFrame) {
  /** What cannot be given back now is tried again at the next start. */
  return async function returnDrafts(drafts: readonly HeldDraft[]): Promise<void> {
    for (const held of drafts) {
      const { commandId, serviceId } = held;
      const service = registry.get(serviceId);
      const adapter = service?.enabled ? await adapters.get(service.type)?.() : undefined;
      if (!service || !adapter?.returnDraft) continue;
      const timing = { signal: AbortSignal.timeout(LIMIT_MS), deadline: now() + LIMIT_MS };
      try {
        await frame.withDriver(timing, {
          service,
          exclusive: { type: 'message.send', adapter, neverReloads: true },
          work: (driver, context) => adapter.returnDraft!(driver, held, context),
        });
        draftSafe.forget(commandId);
        log.info('draf pengguna dari run sebelumnya dikembalikan', { id: serviceId });
      } catch (error) {
        log.warn('draf pengguna dari run sebelumnya belum bisa dikembalikan', {
          id: serviceId,
          error: errorName(error),
        });
      }
    }
  };
}
