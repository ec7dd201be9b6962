// What the main window's page asks and hears of sync.
import type { UiPartsOf } from '../../base/ui-parts/ui-parts';
import type { SyncService } from './contract';

export const syncUiPart = (sync: SyncService): UiPartsOf<'sync'> => ({
  sync: {
    requests: {
      'sync:status': () => sync.status(),
      'sync:create': () => sync.create(),
      'sync:join': (code) => sync.join(code),
      'sync:now': () => sync.syncNow(),
      'sync:leave': (options) => sync.leave(options),
      'sync:resolveHold': (choice) => sync.resolveHold(choice),
      'sync:recreate': () => sync.recreate(),
    },
    events: { 'sync:statusChanged': sync.onStatus },
  },
});
