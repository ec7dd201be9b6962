// The one record of where the update stands.
import { createEvent } from '../../../shared/base/event';
import type { UpdateStatus } from '../../../shared/online/update-status';
import type { Logger } from '../../base/logging/log';

/**
 * Keeps one frozen status: `set` merges the changes into a new object and tells the listeners,
 * even if nothing differs, so a status somebody took earlier keeps its top-level values.
 */
export type UpdateRecord = ReturnType<typeof createUpdateRecord>;

export function createUpdateRecord(initial: UpdateStatus, log: Logger) {
  const changed = createEvent<UpdateStatus>((err) => log.warn('pendengar status pembaruan melempar error', { err }));
  let status = Object.freeze(initial);

  return Object.freeze({
    get: () => status,
    set(changes: Partial<UpdateStatus>) {
      status = Object.freeze({ ...status, ...changes });
      changed.emit(status);
    },
    onChange: changed.on,
  });
}
