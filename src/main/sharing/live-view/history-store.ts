// The last sessions, in liveview-history.json: who looked at which service and when, never what they saw.
import * as v from 'valibot';
import { DateTimeSchema } from '../../../shared/base/date-time';
import { HUB_NAME_PATTERN, isRecord, LOWER_UUID_PATTERN } from '../../../shared/base/identifiers';
import { listOf, matching, numberWithin, wholeNumber } from '../../../shared/base/schema-rules';
import { LIVE_VIEW_LIMITS } from '../../../shared/sharing/live-view-limits';
import type { LiveViewHistoryEntry } from '../../../shared/sharing/live-view-status';
import {
  LIVE_VIEW_COUNTRY_PATTERN,
  LIVE_VIEW_VIEWER_LABEL_PATTERN,
  LiveViewSidSchema,
  PathSchema,
  RelayProtoSchema,
} from '../../../shared/sharing/live-view-values';
import {
  LIVE_VIEW_CODECS,
  LIVE_VIEW_END_REASONS,
  LIVE_VIEW_MODES,
  LIVE_VIEW_PAIR_KINDS,
} from '../../../shared/sharing/live-view-vocabulary';
import type { Logger } from '../../base/logging/log';
import { JsonStore, type PersistentFailure } from '../../base/storage/json-store';

const { historyMax } = LIVE_VIEW_LIMITS;
const label = v.nullable(matching(LIVE_VIEW_VIEWER_LABEL_PATTERN));
const side = wholeNumber(0, 16_384);

/**
 * Strict: an unknown key makes the whole entry invalid, so nothing beyond these fields can get
 * into the file. Fields marked `nullish` may be missing or null, and entries without them remain
 * valid.
 */
const LiveViewHistoryEntrySchema = v.strictObject({
  sid: LiveViewSidSchema,
  account: matching(HUB_NAME_PATTERN),
  serviceType: matching(HUB_NAME_PATTERN),
  mode: v.picklist(LIVE_VIEW_MODES),
  viewer: v.strictObject({ uaFamily: label, os: label, country: v.nullable(matching(LIVE_VIEW_COUNTRY_PATTERN)) }),
  startedAt: DateTimeSchema,
  endedAt: DateTimeSchema,
  reason: v.picklist(LIVE_VIEW_END_REASONS),
  path: PathSchema,
  relayProto: RelayProtoSchema,
  codec: v.nullable(v.picklist(LIVE_VIEW_CODECS)),
  maxCapture: v.nullish(v.strictObject({ w: side, h: side })),
  avgFps: v.nullish(numberWithin(0, 240)),
  avgKbps: v.nullish(numberWithin(0, 1_000_000)),
  codecHw: v.nullish(v.boolean()),
  pair: v.nullish(v.picklist(LIVE_VIEW_PAIR_KINDS)),
  captureMismatch: v.nullish(wholeNumber(1, 10_000)),
  member: v.nullish(v.strictObject({ id: matching(LOWER_UUID_PATTERN) })),
});
/**
 * One bad entry, or one too many, fails the whole file here; `repair` then saves what it can.
 */
const HistorySchema = v.object({ v: v.literal(1), entries: listOf(LiveViewHistoryEntrySchema, 0, historyMax) });
/**
 * Used both for entries read from a damaged file and for new ones, so the two cannot differ in
 * what they accept.
 */
const isEntry = (entry: unknown) => v.is(LiveViewHistoryEntrySchema, entry);

export type HistoryStoreDeps = {
  path: string;
  log: Logger;
  onPersistentFailure?: (failure: PersistentFailure) => void;
};

/**
 * Keeps the list newest first, at most `historyMax` long and with one entry per added session.
 * `list` hands out a deep copy, so a caller cannot change what is stored.
 */
export function createHistoryStore({ path, log, onPersistentFailure }: HistoryStoreDeps) {
  const file = new JsonStore({
    path,
    schema: HistorySchema,
    defaults: () => ({ v: 1, entries: [] }),
    // Drops bad entries one by one: of three with one broken, two remain. Filtering comes before
    // the cut, so broken entries take no places from good ones. Without an `entries` array there
    // is nothing to save, and the answer is null.
    repair: (parsed) =>
      isRecord(parsed) && Array.isArray(parsed['entries'])
        ? { v: 1, entries: parsed['entries'].filter(isEntry).slice(0, historyMax) }
        : null,
    debounceMs: 500,
    onError: (err, context) => log.warn('liveview-history.json bermasalah', { context, err }),
    onPersistentFailure,
  });

  return Object.freeze({
    /** The newest first. */
    list: (): LiveViewHistoryEntry[] => structuredClone(file.get().entries),
    add(entry: LiveViewHistoryEntry) {
      // Checked before it is stored, because a single invalid entry would make the file fail its
      // schema at the next read.
      if (!isEntry(entry)) return log.warn('entri riwayat Tampilan Langsung tidak sah dibuang');
      // A session added again replaces its earlier entry and moves to the front.
      const others = file.get().entries.filter(({ sid }) => sid !== entry.sid);
      // With a full list, a new session pushes out the last and therefore oldest entry, while a
      // repeated one leaves the length as it was.
      file.set({ v: 1, entries: [entry, ...others].slice(0, historyMax) });
    },
    // Flushes at once, so that the cleared list does not wait out the 500 ms that other changes
    // may wait.
    clear() {
      file.set({ v: 1, entries: [] });
      file.flush();
    },
    erase: () => file.erase(),
    flush: () => file.flush(),
  });
}
