// Takes back what the assistant was allowed. The dashboard's permissions stay.
import { attempt } from '../../../../shared/base/attempt';
import type { HubClientDeps } from '../hub-deps';

/**
 * Each service is updated on its own, so one that fails keeps its permissions but does not keep
 * the others from losing theirs. `count` holds only the updates that succeeded.
 */
export function resetAiPermissions({
  registry,
  settings,
  log,
}: Pick<HubClientDeps, 'registry' | 'settings' | 'log'>): void {
  let count = 0;
  for (const { id, ai } of registry.list()) {
    if (!ai.read && !ai.send) continue;
    try {
      registry.update(id, { ai: { read: false, send: false } });
      count++;
    } catch (err) {
      log.warn('izin AI satu layanan gagal direset', { id, err });
    }
  }
  // Read before the update, so the last log line tells whether forwarding had been on, not whether
  // switching it off worked.
  const forwarding = settings.get().ai.forwardIncoming;
  if (forwarding) {
    attempt(
      () => settings.update({ ai: { forwardIncoming: false } }),
      (err) => log.warn('pengaturan penerusan pesan masuk gagal direset', { err }),
    );
  }
  log.info('izin AI per layanan dan penerusan pesan masuk direset (perangkat dilepas)', { count, forwarding });
}
