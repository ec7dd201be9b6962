// The live-view PIN of each team member, under the same rules as the owner's. Checks and new PINs take turns, so that
// guesses sent side by side are all counted; one PIN is hashed at a time.
import { TEAM_LIMITS } from '../../../../shared/sharing/team-contract';
import type { MemberPinCheckResult, MemberPinSnapshot } from '../../live-view/member-port';
import { type PinCounters, pinAttemptsLeft, pinLockedUntil, recordPinFailure } from '../../live-view/pin/pin-failures';
import type { TeamOwnerStore } from './owner-store';

export type MemberPinsDeps = {
  store: TeamOwnerStore;
  now: () => number;
  /** A PIN was set, cleared, locked or wiped. */
  onChange: () => void;
};
export type MemberPins = ReturnType<typeof createMemberPins>;
export type MemberPinLock = { id: string; until: number };

const refusal = (reason: 'unavailable' | 'not_set'): MemberPinCheckResult => ({
  ok: false,
  reason,
  attemptsLeft: 0,
  until: null,
  delayMs: 0,
});

export function createMemberPins({ store, now, onChange }: MemberPinsDeps) {
  let queue: Promise<unknown> = Promise.resolve();
  /** Those whose PIN was taken away since a new one was last asked for. */
  const cleared = new Set<string>();

  const countersOf = (id: string): PinCounters => ({ ...store.member(id), disabledReason: null });
  const lockedUntil = (id: string) => pinLockedUntil(countersOf(id), now());
  const isSet = (id: string) => store.isReadable() && store.member(id).pin !== null;

  function inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
    const result = queue.then(work);
    queue = result.catch(() => {});
    return result;
  }

  async function check(id: string, pin: string): Promise<MemberPinCheckResult> {
    if (!store.isReadable()) return refusal('unavailable');
    if (!isSet(id)) return refusal('not_set');
    const running = lockedUntil(id);
    if (running !== null) return { ok: false, reason: 'locked', attemptsLeft: 0, until: running, delayMs: 0 };

    const isRight = await store.verify(id, pin).catch(() => false);
    if (!isSet(id)) return refusal('not_set'); // it was taken away meanwhile
    if (isRight) {
      store.saveCounters(id, { failures: [], lockedUntil: null });
      return { ok: true };
    }
    const { next, outcome } = recordPinFailure(countersOf(id), now());
    const wrong = { ok: false, attemptsLeft: 0, until: null, delayMs: outcome.delayMs } as const;
    if (outcome.kind === 'retry') {
      store.saveCounters(id, next);
      return { ...wrong, reason: 'wrong', attemptsLeft: outcome.attemptsLeft };
    }
    if (outcome.kind === 'disabled') store.clearPin(id);
    else store.saveCounters(id, next);
    onChange();
    return outcome.kind === 'disabled'
      ? { ...wrong, reason: 'wiped' }
      : { ...wrong, reason: 'locked', until: outcome.until };
  }

  /** Those that end last come first. */
  function activeLocks(): MemberPinLock[] {
    return store
      .pinnedIds()
      .flatMap((id) => {
        const until = lockedUntil(id);
        return until === null ? [] : { id, until };
      })
      .sort((one, other) => other.until - one.until || (one.id < other.id ? -1 : 1))
      .slice(0, TEAM_LIMITS.memberPinLocksMax);
  }

  return Object.freeze({
    snapshot: (id: string): MemberPinSnapshot => ({
      set: isSet(id),
      lockedUntil: lockedUntil(id),
      attemptsLeft: pinAttemptsLeft(countersOf(id), now()),
    }),
    pinState: (id: string) => (!isSet(id) ? 'not_set' : lockedUntil(id) === null ? 'set' : 'locked'),
    activeLocks,
    nextExpiry: () => activeLocks().at(-1)?.until ?? null,

    /** False when the PIN was taken away again, or is no longer wanted, before it was hashed. */
    set(id: string, pin: string, isWanted: () => boolean): Promise<boolean> {
      cleared.delete(id);
      return inTurn(async () => {
        const record = await store.hashPin(pin);
        if (cleared.has(id) || !isWanted()) return false;
        store.setPin(id, record);
        onChange();
        return true;
      });
    },
    clear(id: string) {
      cleared.add(id);
      store.clearPin(id);
      onChange();
    },
    /** A wrong PIN is on disk when this answers; the caller waits its delay. */
    check: (id: string, pin: string) => inTurn(() => check(id, pin)),
  });
}
