// Remembers who had each message sent from the dashboard or by the assistant. It keeps no message, chat or name: an
// entry is found again by a keyed hash.
import { createHmac } from 'node:crypto';
import { join } from 'node:path';
import * as v from 'valibot';
import type { Secrets } from '../../../../host/api';
import type { SentBy } from '../../../../shared/assistant/command-results';
import { errName } from '../../../../shared/base/error-name';
import { isRecord } from '../../../../shared/base/identifiers';
import { listOf, matching, wholeNumber } from '../../../../shared/base/schema-rules';
import { TEAM_LIMITS, TEAM_UUID_PATTERN } from '../../../../shared/sharing/team-contract';
import type { Logger } from '../../../base/logging/log';
import { JsonStore } from '../../../base/storage/json-store';
import { createTimerSlot } from '../../../base/timing/timer-slot';
import type { Timers } from '../../../base/timing/timers';
import { createSentKey } from './sent-key';

export type SentJournalDeps = {
  folder: string;
  secrets: Pick<Secrets, 'isAvailable' | 'encrypt' | 'decrypt'>;
  now: () => number;
  timers: Timers;
  log: Logger;
};
export type SentJournal = ReturnType<typeof createSentJournal>;

const { sentJournalMax, sentJournalMaxAgeMs } = TEAM_LIMITS;
/**
 * Records that come within this time of the first one share a single write.
 */
const WRITE_DELAY_MS = 500;
const DAY_MS = 24 * 60 * 60_000;
const TAG_BYTES = 16;
const TAG_DOMAIN = 'hv-team-sent-v1\0';
const SERVICE_MAX = 128;
const TEXT_MAX = 512;

/**
 * `h` is a tag of 16 bytes: 128 bits at 6 bits a character take 22 characters of base64url without
 * padding. A change to `TAG_BYTES` must change this pattern too, or stored entries are no longer
 * accepted.
 */
const EntrySchema = v.object({
  h: matching(/^[\w-]{22}$/),
  k: v.picklist(['owner', 'member', 'ai']),
  id: v.nullable(matching(TEAM_UUID_PATTERN)),
  at: wholeNumber(0, Number.MAX_SAFE_INTEGER),
});
type Entry = v.InferOutput<typeof EntrySchema>;
const JournalSchema = v.object({ v: v.literal(1), entries: listOf(EntrySchema, 0, sentJournalMax) });

/**
 * Keeps the entries that are still valid when the file as a whole is not. The cut comes first and
 * takes the end of the list, where the newest are; bad entries among those are then dropped
 * without older ones filling their place.
 */
function salvage(raw: unknown) {
  if (!isRecord(raw) || !Array.isArray(raw['entries'])) return null;
  return { v: 1, entries: raw['entries'].slice(-sentJournalMax).filter((entry) => v.is(EntrySchema, entry)) };
}

export function createSentJournal({ folder, secrets, now, timers, log }: SentJournalDeps) {
  const file = new JsonStore({
    path: join(folder, 'team-sent.json'),
    schema: JournalSchema,
    defaults: () => ({ v: 1, entries: [] }),
    repair: salvage,
    debounceMs: 0,
    onError: (error) => log.warn('jurnal "dikirim oleh" gagal disimpan', { errName: errName(error) }),
  });
  /** The oldest first. */
  const entries = new Map(file.get().entries.map((entry) => [entry.h, entry]));
  const writing = createTimerSlot(timers);
  // The key is read at first use, not here. If it turns out damaged then, `forgetAll` runs inside
  // `key.get`, before the caller goes on with the entries.
  const key = createSentKey({ path: join(folder, 'team-sent.key'), secrets, onLost: forgetAll, now, log });

  function write() {
    writing.cancel();
    file.set({ v: 1, entries: [...entries.values()] });
  }
  // A timer that is already set is left alone, so a steady stream of records cannot put off the
  // write for ever.
  function writeLater() {
    if (!writing.isSet()) writing.set(WRITE_DELAY_MS, write);
  }
  function forgetAll() {
    entries.clear();
    writeLater();
  }

  // JSON keeps the borders between the parts: ["a","bc"] and ["ab","c"] give different tags, which
  // plain joining would not. The order of the parts must be the same in `record` and `lookup`.
  const tagOf = (secret: Buffer, place: readonly string[]) =>
    createHmac('sha256', secret)
      .update(TAG_DOMAIN + JSON.stringify(place))
      .digest()
      .subarray(0, TAG_BYTES)
      .toString('base64url');

  // Drops what is too old, and what lies a day or more ahead of `at`, as happens after the clock
  // was set back. Then the oldest go until the limit is met: 5001 entries with a limit of 5000
  // lose the first one. `Math.max` matters below the limit, where a negative end would make
  // `slice` pick entries to delete.
  function prune(at: number) {
    for (const [tag, entry] of entries) {
      if (entry.at <= at - sentJournalMaxAgeMs || entry.at >= at + DAY_MS) entries.delete(tag);
    }
    for (const tag of [...entries.keys()].slice(0, Math.max(0, entries.size - sentJournalMax))) entries.delete(tag);
  }

  return Object.freeze({
    record(serviceId: string, rawId: string, { kind, id }: SentBy, scope = '') {
      if (!serviceId || serviceId.length > SERVICE_MAX || !rawId || rawId.length > TEXT_MAX) return;
      // The AI has no id; an owner or a member without a valid UUID is not recorded, since such an
      // entry would fail the schema when the file is read again.
      if (scope.length > TEXT_MAX || (kind !== 'ai' && !TEAM_UUID_PATTERN.test(id ?? ''))) return;
      const secret = key.get({ mayCreate: true });
      if (!secret) return;
      const entry: Entry = {
        h: tagOf(secret, [serviceId, scope, rawId]),
        k: kind,
        id: kind === 'ai' ? null : id,
        at: now(),
      };
      entries.delete(entry.h); // the newest is last
      entries.set(entry.h, entry);
      prune(entry.at);
      writeLater();
    },
    lookup(serviceId: string, rawId: string, scope = ''): SentBy | null {
      // An empty journal does not touch the keyring, and looking up never creates a key: a new one
      // could not match an older entry.
      const secret = rawId && entries.size > 0 ? key.get({ mayCreate: false }) : null;
      const entry = secret && entries.get(tagOf(secret, [serviceId, scope, rawId]));
      // Age is checked here as well, because pruning happens only when something is recorded.
      if (!entry || entry.at <= now() - sentJournalMaxAgeMs) return null;
      return { kind: entry.k, id: entry.id } as SentBy;
    },
    /** With the key, so that nothing recorded before can be matched again. */
    clear() {
      entries.clear();
      writing.cancel();
      try {
        file.erase();
      } finally {
        key.remove(); // without it nobody can tell what an entry means
      }
    },
    // A write that is still waiting has to reach the store first, or the store would flush the
    // older list.
    flush() {
      if (writing.isSet()) write();
      file.flush();
    },
  });
}
