// Remembers the names that belong to chat ids, so that each person is asked for once a day at most.
import { attemptAsync } from '../../../../shared/base/attempt';
import type { HvChatFailure, HvChatResult } from '../../../../shared/chat/chat-result';
import type { HvChatUser } from '../../../../shared/chat/server-answers';
import { isWithin } from '../../../base/limits/rate-gate';
import { createTimerSlot } from '../../../base/timing/timer-slot';
import type { Timers } from '../../../base/timing/timers';
import type { PeersFile } from './peers-file';

const MINUTE_MS = 60_000;
const DAY_MS = 24 * 60 * MINUTE_MS;
export const PEERS_DEFAULTS = {
  maxEntries: 2_000,
  /** A known name this young is used without a question. */
  freshMs: DAY_MS,
  staleMaxMs: 30 * DAY_MS,
  /** For ids that the server does not know. */
  unknownMs: 10 * MINUTE_MS,
  writeDelayMs: 5_000,
};

/** `answered`: the ids that the server was asked for and answered, also for those it does not know. */
export type ResolvedUsers = { users: HvChatUser[]; answered: string[]; failure: HvChatFailure | null };
export type PeersCacheDeps = {
  file: PeersFile;
  resolve: (ids: readonly string[]) => Promise<ResolvedUsers>;
  timers: Timers;
  now: () => number;
  options?: Partial<typeof PEERS_DEFAULTS>;
};
type Entry = { user: HvChatUser | null; at: number };

export function createPeersCache({ file, resolve: ask, timers, now, options }: PeersCacheDeps) {
  const { maxEntries, freshMs, staleMaxMs, unknownMs, writeDelayMs } = { ...PEERS_DEFAULTS, ...options };
  const entries = new Map<string, Entry>(); // the one used last at the end
  const questions = new Map<string, Promise<HvChatFailure | null>>();
  const writeTimer = createTimerSlot(timers);
  let isDirty = false;
  let isDisposed = false;

  for (const { at, ...user } of file.read()) if (now() - at < staleMaxMs) store(user.account_id, { user, at });

  function store(id: string, entry: Entry) {
    entries.delete(id);
    entries.set(id, entry);
    for (const oldest of entries.keys()) {
      if (entries.size <= maxEntries) break;
      entries.delete(oldest);
    }
  }

  /** A username that was somebody else's tells that we know an old name of theirs: it is asked for anew. */
  function keep(user: HvChatUser) {
    for (const [id, entry] of entries) {
      if (user.username === null || entry.user?.username !== user.username || id === user.account_id) continue;
      entry.at = Math.min(entry.at, now() - freshMs);
    }
    store(user.account_id, { user, at: now() });
    writeSoon();
  }

  function isFresh(id: string): boolean {
    const entry = entries.get(id);
    if (!entry || !isWithin(entry.at, entry.user ? freshMs : unknownMs, now())) return false;
    store(id, entry);
    return true;
  }

  function known(id: string): HvChatUser | null {
    const entry = entries.get(id);
    if (entry?.user && now() - entry.at >= staleMaxMs) entries.delete(id);
    return entries.get(id)?.user ?? null;
  }

  function flush() {
    writeTimer.cancel();
    if (!isDirty || isDisposed) return;
    isDirty = false;
    file.write([...entries.values()].flatMap(({ user, at }) => (user ? [{ ...user, at }] : [])));
  }
  function writeSoon() {
    isDirty = true;
    if (!writeTimer.isSet() && !isDisposed) writeTimer.set(writeDelayMs, flush);
  }

  async function question(ids: readonly string[]): Promise<HvChatFailure | null> {
    const { users, answered, failure } = await attemptAsync<ResolvedUsers, ResolvedUsers>(
      () => ask(ids),
      () => ({ users: [], answered: [], failure: { ok: false, error: 'not_connected' } }),
    );
    if (isDisposed) return failure;
    const found = new Set(users.map(({ account_id }) => account_id));
    for (const user of users) keep(user);
    for (const id of answered) if (!found.has(id)) store(id, { user: null, at: now() });
    return failure;
  }

  return Object.freeze({
    /** Leaves out whom nobody knows. Fails only when it has no name at all. */
    async resolve(wanted: readonly string[]): Promise<HvChatResult<HvChatUser[]>> {
      const ids = [...new Set(wanted)];
      const needed = ids.filter((id) => !isFresh(id));
      const missing = needed.filter((id) => !questions.has(id));
      if (missing.length > 0) {
        const asked = question(missing).finally(() => {
          for (const id of missing) if (questions.get(id) === asked) questions.delete(id);
        });
        for (const id of missing) questions.set(id, asked);
      }
      const failures = await Promise.all(new Set(needed.map((id) => questions.get(id)!)));
      const failure = failures.find((one) => one !== null);
      const users = ids.flatMap((id) => known(id) ?? []);
      return failure && users.length === 0 ? failure : { ok: true, value: users };
    },
    known,
    note: keep,
    flush,
    dispose() {
      isDisposed = true;
      isDirty = false;
      writeTimer.cancel();
      entries.clear();
    },
  });
}
