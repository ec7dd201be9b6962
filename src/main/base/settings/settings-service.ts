// The one owner of `settings.json`: hands out the current settings, changes them and tells who follows them.

import {
  applySettingsPatch,
  DEFAULT_SETTINGS,
  type Settings,
  type SettingsPatch,
  SettingsSchema,
} from '../../../shared/app/settings';
import { deepFreeze } from '../../../shared/base/deep-freeze';
import { createEvent, type Unsubscribe } from '../../../shared/base/event';
import type { Logger } from '../logging/log';
import { JsonStore, type JsonStoreOptions } from '../storage/json-store';
import { salvageSettings } from './salvage-settings';

export type SettingsServiceOptions = {
  path: string;
  log: Logger;
} & Pick<JsonStoreOptions<Settings>, 'debounceMs' | 'asyncWrites' | 'onPersistentFailure' | 'timers'>;

export type SettingsListener = (next: Settings, previous: Settings) => void;
export type SettingsService = ReturnType<typeof createSettingsService>;

export function createSettingsService({ path, log, asyncWrites = true, ...storeOptions }: SettingsServiceOptions) {
  const store = new JsonStore<Settings>({
    ...storeOptions,
    path,
    asyncWrites,
    schema: SettingsSchema,
    defaults: () => DEFAULT_SETTINGS,
    repair: salvageSettings,
    onError: (err, context) => log.warn(context, { err }),
  });
  const changed = createEvent<Settings>((err) => log.error('listener pengaturan gagal', { err }));
  let current = deepFreeze(store.get());

  return Object.freeze({
    /** The same frozen record until something really changes, so read it whenever you need it. */
    get: (): Settings => current,

    /** Throws the schema's problems and changes nothing when the result would not be valid. */
    update(patch: SettingsPatch): Settings {
      const previous = current;
      const next = applySettingsPatch(previous, patch);
      if (JSON.stringify(next) === JSON.stringify(previous)) return previous;
      store.set(next);
      current = deepFreeze(store.get());
      changed.emit(previous);
      return current;
    },

    /** A listener that changes the settings itself is heard first; the others then get the newest record. */
    onChange: (listener: SettingsListener): Unsubscribe => changed.on((previous) => listener(current, previous)),

    flush: () => store.flush(),
    /** After `flush`: whether the file holds all of it. */
    isSaved: () => store.lastError === null,
    whenIdle: () => store.whenIdle(),

    /** Do not act on defaults as if the user had chosen them when this is not null. */
    loadProblem: () => store.possibleLoss(),
  });
}
