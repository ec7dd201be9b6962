// A state file of the transfer. Every change is on the disk at once: the next start goes on from there.
import type { Logger } from '../../../base/logging/log';
import { JsonStore } from '../../../base/storage/json-store';
import type { StateFileRules } from '../../../base/storage/load-state-file';

export function openStore<T>(rules: Omit<StateFileRules<T>, 'defaults'>, empty: T, log: Logger) {
  const store = new JsonStore<T>({
    ...rules,
    defaults: () => empty,
    debounceMs: 0,
    onError: (err, context) => log.warn(context, { err }),
  });

  return { store, clear: () => store.erase() };
}
