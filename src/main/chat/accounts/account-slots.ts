// The running chats, one for each account of this computer. They come and go with the sign-ins, and come up one after
// another.
import { attempt, attemptAsync } from '../../../shared/base/attempt';
import { createEndings } from '../../../shared/base/endings';
import { HVCHAT_ACCOUNTS_LIMITS } from '../../../shared/chat/account-limits';
import { HVCHAT_NOTIFY_GROUP } from '../../../shared/chat/chat-notify-tags';
import type { Logger } from '../../base/logging/log';
import { createTimerSlot } from '../../base/timing/timer-slot';
import type { EngineFactory } from '../engine/contract';
import type { ChatLogins } from '../logins/chat-logins';
import type {
  AccountPort,
  HvChatNotifyLabel,
  HvChatSession,
  HvChatSlotParts,
  HvChatSurroundings,
} from '../sessions/contract';
import { errorCodeOf } from '../sessions/data/chat-folder';
import { createHvChatSession } from '../sessions/session';
import { narrowAccountPort } from './narrow-port';
import { slotGroup, slotTagPrefix } from './notification-tags';
import { createSlotHold } from './slot-hold';
import { createBringUpGate } from './start-gate';

export type AccountSlot = {
  readonly slot: string;
  readonly role: 'primary' | 'extra';
  readonly accountId: string;
  readonly session: HvChatSession;
  readonly hold: ReturnType<typeof createSlotHold>;
  readonly stopListening: () => void;
  startedAtMs: number | null;
};
export type AccountSlots = ReturnType<typeof createAccountSlots>;
export type AccountSlotsDeps = HvChatSurroundings &
  Pick<HvChatSlotParts, 'showSystemNotification' | 'onWake' | 'onWindowFocus' | 'configCovers'> & {
    primaryAccount: AccountPort;
    logins: Pick<ChatLogins, 'list' | 'port' | 'primarySlot' | 'prefs' | 'notePrimaryBeta'>;
    engineFactoryFor: (log: Logger) => EngineFactory;
    log: Logger;
    /** Of the account, for the titles of its notifications. */
    labelOf: (slot: string) => HvChatNotifyLabel | null;
    /** Follows a new chat; the answer ends that. */
    follow: (record: AccountSlot) => () => void;
    /** The list of accounts may look different now. */
    changed: () => void;
  };

const LIMITS = HVCHAT_ACCOUNTS_LIMITS;
type Wanted = Pick<AccountSlot, 'slot' | 'role' | 'accountId'>;

export function createAccountSlots(deps: AccountSlotsDeps) {
  const { primaryAccount, logins, engineFactoryFor, labelOf, follow, changed, ...given } = deps;
  const { binary, endpoint, random, timers, log } = given;
  /** The primary account first. */
  let records: readonly AccountSlot[] = [];
  const retiring = new Map<AccountSlot, Promise<void>>();
  /** Accounts whose folder somebody still uses or deletes. */
  const busyAccounts: string[] = [];
  const names = new Map<string, string>();
  const gate = createBringUpGate(timers, LIMITS.startConcurrency);
  const stagger = createTimerSlot(timers);
  let isStarted = false;
  let isStartingUp = false;
  let isAvailable = false;
  let wipes = 0;
  let isSyncQueued = false;

  function wanted(): Wanted[] {
    const primaryId = isStarted ? primaryAccount.state().signedInId : null;
    isAvailable ||= attempt(
      () => binary().available && endpoint.usable,
      () => false,
    );
    if (!primaryId || !isAvailable) return [];
    const list: Wanted[] = [{ slot: logins.primarySlot(primaryId), role: 'primary', accountId: primaryId }];
    for (const { slot, accountId } of logins.list()) {
      if (list.some((known) => known.slot === slot || known.accountId === accountId)) continue;
      list.push({ slot, role: 'extra', accountId });
    }
    return list.slice(0, LIMITS.hardMax);
  }

  function partsOf(
    { slot, role, accountId }: Wanted,
    account: AccountPort,
    hold: AccountSlot['hold'],
  ): HvChatSlotParts {
    const isPrimary = role === 'primary';
    if (!isPrimary && !names.has(slot)) names.set(slot, `tambahan${names.size + 1}`);
    const slotLog = log.child(isPrimary ? 'utama' : names.get(slot)!); // the log names no slot
    const isPaused = () => logins.list().some((entry) => entry.slot === slot && entry.login !== 'active');
    return {
      slot,
      primary: isPrimary,
      accountId,
      account,
      log: slotLog,
      engineFactory: engineFactoryFor(slotLog.child('engine')),
      notify: {
        tagPrefix: slotTagPrefix(slot),
        group: slotGroup(slot),
        legacyGroup: isPrimary ? HVCHAT_NOTIFY_GROUP : null,
        label: () => labelOf(slot),
      },
      startGate: {
        acquire: ({ signal }) =>
          gate.acquire(isPrimary ? { signal, isFirst: true, maxWaitMs: LIMITS.startStaggerMaxMs } : { signal }),
      },
      showSystemNotification(notice) {
        if (logins.prefs(slot)?.notify !== false) given.showSystemNotification(notice);
      },
      onWake: isPrimary ? given.onWake : wakeLater,
      ...(given.onWindowFocus && { onWindowFocus: given.onWindowFocus }),
      ...(given.configCovers && { configCovers: given.configCovers }),
      onProfile: changed,
      ...(isPrimary
        ? {
            onBeta(beta) {
              logins.notePrimaryBeta(beta);
              changed();
            },
          }
        : {
            suspended: () => hold.isHeld() || isPaused(),
            onPrimaryDenied() {
              const lengthMs = hold.begin();
              if (lengthMs === null) return;
              log.info('akun tambahan HV Chat dijeda: akun utama tidak memenuhi syarat', { lengthMs });
              records[0]?.session.refreshBetaNow();
            },
          }),
    };
  }

  /** Not all at once. */
  function wakeLater(listener: () => void) {
    const waiting = createEndings();
    const end = given.onWake(() => {
      const { wakeJitterMinMs: min, wakeJitterMaxMs: max } = LIMITS;
      waiting.add(timers.after(Math.round(min + random() * (max - min)), listener));
    });
    return () => {
      end();
      waiting.endAll();
    };
  }

  function create(next: Wanted): AccountSlot | null {
    const { slot, role, accountId } = next;
    const inner = role === 'primary' ? primaryAccount : logins.port(slot);
    if (!inner) return null;
    const hold = createSlotHold(timers, () => {
      noteHoldChange();
      changed();
    });
    const { port, noteHoldChange } = narrowAccountPort(inner, accountId, hold.isHeld);
    const session = createHvChatSession({ ...given, ...partsOf(next, port, hold) });
    const ends = createEndings();
    const record: AccountSlot = { ...next, session, hold, stopListening: ends.endAll, startedAtMs: null };
    ends.add(follow(record), session.onChange(pumpStarts));
    return record;
  }

  const isStable = ({ startedAtMs, session }: AccountSlot) => startedAtMs !== null && session.stable();

  /** Each when the one before it has settled, or has had its time. */
  function pumpStarts() {
    if (!isStarted) return;
    stagger.cancel();
    for (const [place, record] of records.entries()) {
      if (record.startedAtMs !== null) continue;
      const before = isStartingUp ? records[place - 1] : undefined;
      const waitMs = (before?.startedAtMs ?? 0) + LIMITS.startStaggerMaxMs - timers.monotonicMs();
      if (before && !isStable(before) && waitMs > 0) return stagger.set(waitMs, pumpStarts);
      record.startedAtMs = timers.monotonicMs();
      record.session.start();
    }
    if (isStartingUp && records.length > 0 && records.every(isStable)) {
      isStartingUp = false;
      gate.setLimit(LIMITS.restartConcurrency);
    }
  }

  async function whileBusy<Answer>(accountId: string, work: () => Promise<Answer>): Promise<Answer> {
    busyAccounts.push(accountId);
    try {
      return await work();
    } finally {
      busyAccounts.splice(busyAccounts.indexOf(accountId), 1);
      syncSoon();
    }
  }

  /** `keepQueue`: what is not confirmed yet is told to the account's next chat. */
  function retire(record: AccountSlot, options: { keepQueue?: boolean } = {}): Promise<void> {
    const known = retiring.get(record);
    if (known) return known;
    records = records.filter((other) => other !== record);
    record.stopListening();
    record.hold.end();
    const done = whileBusy(record.accountId, () =>
      attemptAsync(
        () => record.session.dispose(options),
        (error) => log.warn('sesi HV Chat gagal diakhiri', { errorCode: errorCodeOf(error) }),
      ),
    ).finally(() => retiring.delete(record));
    retiring.set(record, done);
    return done;
  }

  function sync() {
    if (!isStarted) return;
    const list = wanted();
    const isWanted = ({ slot, role, accountId }: AccountSlot) =>
      list.some((next) => next.slot === slot && next.role === role && next.accountId === accountId);
    // An extra account whose login rests or was signed out may have sends that are not confirmed.
    for (const record of records) if (!isWanted(record)) void retire(record, { keepQueue: record.role === 'extra' });
    records = list.flatMap((next) => {
      const known = records.find(({ slot }) => slot === next.slot);
      return known ?? (wipes > 0 || busyAccounts.includes(next.accountId) ? [] : (create(next) ?? []));
    });
    pumpStarts();
    changed();
    if (records.length > 1) for (const { session } of records) session.loadProfileHint();
  }

  /** Once for all reasons of a moment. */
  function syncSoon() {
    if (isSyncQueued) return;
    isSyncQueued = true;
    queueMicrotask(() => {
      isSyncQueued = false;
      sync();
    });
  }

  const settled = () => Promise.all([...retiring.values()]);

  return Object.freeze({
    list: () => records,
    find: (slot: string) => records.find((record) => record.slot === slot),
    primary: () => records.find(({ role }) => role === 'primary'),
    sync,
    syncSoon,
    /** The engine may have been installed since. */
    lookAgain() {
      if (!isAvailable) syncSoon();
    },
    retire,
    whileBusy,
    /** No chat begins until it is over. */
    async whileWiping(work: () => Promise<void>) {
      wipes++;
      const held = records.map(({ session }) => session);
      try {
        await Promise.all(held.map((session) => session.wipeHold()));
        await settled();
        await work();
      } finally {
        wipes--;
        await Promise.all(held.map((session) => session.wipeRelease()));
        sync();
      }
    },
    start() {
      isStarted = true;
      isStartingUp = true;
      gate.setLimit(LIMITS.startConcurrency);
      for (const record of records) record.startedAtMs = null;
      sync();
    },
    async stop(options: { pause?: boolean } = {}) {
      isStarted = false;
      stagger.cancel();
      await Promise.all(records.map(({ session }) => session.stop(options)));
      await settled();
    },
    forceKill() {
      for (const { session } of [...records, ...retiring.keys()]) session.forceKill();
    },
  });
}
