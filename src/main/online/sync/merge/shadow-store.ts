// Holds the shadow's file. The state is changed in place, and reaches the disk at each `save`.
import { rmSync } from 'node:fs';
import type { Logger } from '../../../base/logging/log';
import { JsonStore } from '../../../base/storage/json-store';
import { emptyShadow } from './shadow';
import { fileOfState, type ShadowFile, ShadowSchema, stateOfFile } from './shadow-file';

export type ShadowStore = ReturnType<typeof createShadowStore>;

export function createShadowStore(path: string, log: Logger) {
  const store = new JsonStore<ShadowFile>({
    path,
    schema: ShadowSchema,
    defaults: () => ({}),
    debounceMs: 0,
    onError: (err, context) => log.warn('bayangan sinkron: operasi berkas gagal', { context, err }),
  });
  let state = stateOfFile(structuredClone(store.get()));

  function save() {
    try {
      store.set(fileOfState(state));
    } catch {
      log.error('bayangan sinkron tidak valid; tidak disimpan');
    }
  }

  return Object.freeze({
    get state() {
      return state;
    },
    /** There was a file, but it was damaged or could not be read. */
    lost: store.loadProblem() !== null,
    save,
    reset(groupId: string, adopt: boolean) {
      state = emptyShadow(groupId, adopt);
      save();
    },
    remove() {
      state = emptyShadow(null);
      try {
        rmSync(path, { force: true });
      } catch (err) {
        log.warn('bayangan sinkron gagal dihapus', { err });
      }
    },
  });
}
