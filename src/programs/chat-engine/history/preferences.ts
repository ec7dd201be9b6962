// What the user has chosen on this device.
import type { Store } from '../store/store';

export type Preferences = ReturnType<typeof openPreferences>;

export const openPreferences = (store: Store) =>
  Object.freeze({ blocked: store.value<string[]>('blocked', []), readReceipts: store.value('read receipts', true) });
