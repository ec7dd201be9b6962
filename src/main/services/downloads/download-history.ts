// Keeps the completed downloads across restarts.
import * as v from 'valibot';
import { isRecord } from '../../../shared/base/identifiers';
import type { DownloadItem } from '../../../shared/services/download-item';
import type { Logger } from '../../base/logging/log';
import { JsonStore, type JsonStoreOptions } from '../../base/storage/json-store';
import { MAX_DOWNLOADS } from './download-list';

const WRITE_DELAY_MS = 1_000;

const text = (maxLength: number) => v.pipe(v.string(), v.maxLength(maxLength));
const bytes = v.pipe(v.number(), v.minValue(0));
const CompletedItemSchema = v.object({
  id: v.pipe(text(64), v.minLength(1)),
  filename: text(512),
  sourceHost: v.nullable(text(253)),
  serviceId: v.nullable(text(64)),
  state: v.literal('completed'),
  receivedBytes: bytes,
  totalBytes: bytes,
  savePath: v.nullable(text(4_096)),
  startedAt: text(64),
  finishedAt: v.nullable(text(64)),
  dangerous: v.optional(v.boolean()),
});
const HistoryFileSchema = v.object({
  version: v.optional(v.literal(1), 1),
  items: v.optional(v.pipe(v.array(CompletedItemSchema), v.maxLength(MAX_DOWNLOADS)), []),
});
type HistoryFile = v.InferOutput<typeof HistoryFileSchema>;

const validItems = (items: readonly unknown[]) =>
  items.filter((item) => v.is(CompletedItemSchema, item)).slice(0, MAX_DOWNLOADS);

const salvageHistory = (raw: unknown) =>
  isRecord(raw) ? { version: 1, items: Array.isArray(raw['items']) ? validItems(raw['items']) : [] } : null;

export type DownloadHistoryDeps = { path: string; log: Logger } & Pick<
  JsonStoreOptions<HistoryFile>,
  'onPersistentFailure' | 'timers'
>;

export function createDownloadHistory({ path, log, ...storeOptions }: DownloadHistoryDeps) {
  const store = new JsonStore<HistoryFile>({
    ...storeOptions,
    path,
    schema: HistoryFileSchema,
    defaults: () => ({}),
    debounceMs: WRITE_DELAY_MS,
    repair: salvageHistory,
    onError: (err, context) => log.warn(context, { err }),
  });
  let written = JSON.stringify(store.get().items);

  return Object.freeze({
    items: (): readonly DownloadItem[] => store.get().items,

    /** One entry that cannot be stored must not keep the others out of the file. */
    save(completed: readonly DownloadItem[]): void {
      const items = validItems(completed);
      const next = JSON.stringify(items);
      if (next === written) return; // progress of other downloads
      written = next;
      store.set({ version: 1, items });
    },

    erase() {
      written = '[]';
      store.erase();
    },
    flush: () => store.flush(),
  });
}
