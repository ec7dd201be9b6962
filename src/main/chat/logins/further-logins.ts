// The logins of the further chat accounts: how they are added, kept fresh and signed out. It is loaded once this computer
// has one, or is to get one.
import { basename } from 'node:path';
import { createEndings } from '../../../shared/base/endings';
import { HVCHAT_ACCOUNTS_LIMITS, isHvChatSlot } from '../../../shared/chat/account-limits';
import type { HvChatResult } from '../../../shared/chat/chat-result';
import { withTimeLimit } from '../../base/timing/time-limit';
import { createTimerSlot } from '../../base/timing/timer-slot';
import { createApiClient } from '../../online/account/api/api-client';
import { errorCodeOf } from '../sessions/data/chat-folder';
import { createAdding } from './adding';
import type { ChatLoginsDeps } from './chat-logins';
import type { IndexLoading } from './index-loading';
import { createLoading } from './loading';
import { createLoginPorts } from './login-ports';
import { visibleExtras } from './login-rules';
import type { LoginsContext } from './logins-context';
import type { PrimarySlots } from './primary-slots';
import { createRemoving } from './removing';
import { createRevocations } from './revocations';
import { createSlotTokens } from './slot-tokens';
import { createValidation } from './validation';

/**
 * Builds the working parts for further chat accounts around one shared context and returns them as
 * a single frozen object. The book, the store and the stop flag come from the caller, while the
 * API client, the revocations and the slot tokens are made here. Listing and looking up a slot
 * first try to load what is stored, then answer from the visible accounts. Checks of the logins
 * run after start on timers, window focus, wake and hub news. To shut down, endAdding comes before
 * stop, because stop itself does not end an addition.
 */
export type FurtherLoginsParts = Pick<LoginsContext, 'book' | 'store' | 'primary' | 'changed' | 'isStopped'> & {
  index: IndexLoading;
  primarySlots: PrimarySlots;
  isOwnerConfirmed: () => boolean;
  onAdded: (slot: string) => void;
  onBeta: (news: { slot: string; access: boolean }) => void;
};
export type FurtherLogins = ReturnType<typeof createFurtherLogins>;

const START_CHECK_MS = 1_500;
/**
 * Can be spent twice, once in endAdding and once in stop: 1,000 + 1,000 ms leaves about one of the
 * three seconds for the rest.
 */
const STOP_GRACE_MS = 1_000; // of the three seconds that the application waits for all
const LIMITS = HVCHAT_ACCOUNTS_LIMITS;

/**
 * The parts need each other in a circle, so some are reached through arrow functions that name
 * constants declared further down. Those functions must not run before the last constant is set:
 * an earlier call would throw a ReferenceError.
 */
export function createFurtherLogins(deps: ChatLoginsDeps, parts: FurtherLoginsParts) {
  const { account, urls, hub, random, now, timers, log } = deps;
  const { book, store, primary, changed, isStopped, index, primarySlots, isOwnerConfirmed, onAdded, onBeta } = parts;
  const { installId } = account;
  const ends = createEndings();

  const api = createApiClient({ fetch: deps.fetch, apiUrl: urls.api, timers, now }, deps.app.version);
  const revocations = createRevocations({ store, api, installId, now, log, isStopped });
  const context: LoginsContext = {
    api,
    book,
    store,
    revocations,
    installId,
    primary,
    // Empty until loading is done, so a slot lookup before that finds nothing. The primary account
    // is read anew at each call, so another sign-in changes the answer at once.
    visible: () => (loading.isLoaded() ? visibleExtras(book.index, primary()) : []),
    changed,
    isStopped,
    now,
    timers,
    log,
  };
  const loading = createLoading(context, { index, onProgress: () => void validateAll('start') });
  const tokens = createSlotTokens(context);
  const ports = createLoginPorts(context, { tokens, isOwnerConfirmed });
  const removing = createRemoving(context, { loading, tokens, cancelAdding: () => adding.cancel('primary') });
  const adding = createAdding(context, {
    loading,
    removing: () => removing,
    primarySlots,
    isOwnerConfirmed,
    accessToken: account.accessToken,
    isOffline: () => account.status().offline,
    appOrigin: urls.app,
    // A failed opening becomes false instead of a rejection, and only the error's code is logged,
    // not the address.
    openBrowser: (address) =>
      deps.openPrivately(address).then(
        () => true,
        (error) => {
          log.warn('peramban gagal dibuka', { errorCode: errorCodeOf(error) });
          return false;
        },
      ),
    onAdded,
  });
  const validateAll = createValidation(context, { loading, removing, tokens, onBeta });

  return Object.freeze({
    list() {
      loading.load();
      return ports.list();
    },
    /** Null where no further account has that slot. */
    port(slot: string) {
      loading.load();
      return ports.port(slot);
    },
    /** Only while it is shown. */
    entry(slot: string) {
      loading.load();
      return context.visible().find((shown) => shown.slot === slot);
    },
    announce: ports.announce,

    adding: adding.state,
    addStart: adding.start,
    addCancel: () => adding.cancel('user'),
    async remove(slot: string): Promise<HvChatResult> {
      if (!context.visible().some((shown) => shown.slot === slot)) return { ok: false, error: 'unavailable' };
      // Asked before the addition is cancelled, so that a refused removal leaves a running
      // addition of this slot alone. The drop below can still answer busy itself.
      if (book.busy.has(slot)) return { ok: false, error: 'busy' };
      if (adding.isFor(slot)) adding.cancel('removed');
      if ((await removing.drop(slot, 'logout', { force: true })) === 'busy') return { ok: false, error: 'busy' };
      log.info('akun tambahan dikeluarkan dari PC ini');
      return { ok: true, value: null };
    },
    signOutAll: removing.signOutAll,
    areRevocationsSaved: revocations.isSaved,
    // A slot's file may go only when loading is complete and the revocations are saved; with just
    // one of the two, the answer is still true. Names that are neither a slot nor revoke.bin give
    // false.
    needsFile: (name: string) =>
      name === 'revoke.bin' ||
      (isHvChatSlot(basename(name, '.bin')) && !(loading.isComplete() && revocations.isSaved())),
    validateAll,
    /** Another sign-in of the application's own account, or none. */
    followPrimary() {
      adding.followPrimary();
      loading.load();
      removing.cleanUp();
    },

    start() {
      const hubNews = createTimerSlot(timers);
      loading.load();
      ends.add(
        hub.onAccountChanged(() => {
          // News that arrives during the wait is dropped, since the check already due covers it. A
          // burst of five therefore leads to one check. A random() of 0.5 adds half the jitter to
          // the fixed delay.
          if (hubNews.isSet()) return;
          const delayMs = LIMITS.accountChangedDelayMs + Math.floor(random() * LIMITS.accountChangedJitterMs);
          hubNews.set(delayMs, () => validateAll('account_changed'));
        }),
        hubNews.cancel,
        deps.onWindowFocus(() => void validateAll('focus')),
        deps.onWake(() => void validateAll('wake')),
        timers.every(LIMITS.periodicCheckMs, () => void validateAll('periodic')),
        timers.after(START_CHECK_MS, () => void validateAll('start')),
      );
      removing.cleanUp();
    },
    /** An account that is just being added may still be kept. */
    async endAdding() {
      await withTimeLimit(timers, STOP_GRACE_MS, adding.settled(), () => {});
      adding.cancel('stop');
    },
    /** So is what a running rotation brings. */
    async stop() {
      // Listeners and timers end first, so they start no new check during the wait. The flush
      // comes last to include revocations noted meanwhile. The book is not written here.
      ends.endAll();
      await withTimeLimit(timers, STOP_GRACE_MS, tokens.allSettled(), () => {});
      revocations.flush();
    },
  });
}
