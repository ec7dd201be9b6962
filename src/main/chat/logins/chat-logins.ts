// The logins of the chat accounts of this computer, and what the user chose for them: how further accounts are added, kept
// fresh and signed out. The application's own account needs no login here.
import { basename } from 'node:path';
import type { App, Secrets, Session, Shell } from '../../../host/api';
import { attempt } from '../../../shared/base/attempt';
import { createEndings } from '../../../shared/base/endings';
import { createEvent } from '../../../shared/base/event';
import { HVCHAT_ACCOUNTS_LIMITS, isHvChatSlot } from '../../../shared/chat/account-limits';
import { deviceLabelProblem } from '../../../shared/chat/chat-labels';
import type { HvChatResult } from '../../../shared/chat/chat-result';
import type { Logger } from '../../base/logging/log';
import { withTimeLimit } from '../../base/timing/time-limit';
import { createTimerSlot } from '../../base/timing/timer-slot';
import type { Timers } from '../../base/timing/timers';
import type { AccountUrls } from '../../online/account/account-urls';
import { createApiClient } from '../../online/account/api/api-client';
import type { AccountService } from '../../online/account/contract';
import type { HubClient } from '../../online/hub/contract';
import type { OwnerGate } from '../../online/owner/contract';
import { errorCodeOf } from '../sessions/data/chat-folder';
import { createAdding } from './adding';
import { createLoading } from './loading';
import { createLoginBook } from './login-book';
import { createLoginPorts } from './login-ports';
import { identityOf, visibleExtras } from './login-rules';
import { createLoginStore } from './login-store';
import type { LoginsContext } from './logins-context';
import { createPrimaryBeta } from './primary-beta';
import { createPrimarySlots } from './primary-slots';
import { createRemoving } from './removing';
import { createRevocations } from './revocations';
import { createSlotTokens } from './slot-tokens';
import { createValidation, type ValidationReason } from './validation';

export type ChatLoginsDeps = {
  userData: string;
  app: Pick<App, 'version'>;
  secrets: Pick<Secrets, 'isAvailable' | 'encrypt' | 'decrypt'>;
  fetch: Session['fetch'];
  urls: AccountUrls;
  account: Pick<AccountService, 'status' | 'onChange' | 'onSignedOut' | 'installId' | 'accessToken'>;
  owner: Pick<OwnerGate, 'state' | 'awaitingEvaluation' | 'onChange'>;
  hub: Pick<HubClient, 'onAccountChanged'>;
  openPrivately: Shell['openPrivately'];
  onWindowFocus: (listener: () => void) => () => void;
  /** The network is back, the computer woke, or the screen was unlocked. */
  onWake: (listener: () => void) => () => void;
  now: () => number;
  random: () => number;
  timers: Timers;
  log: Logger;
};
export type ChatLogins = ReturnType<typeof createChatLogins>;

const startCheckDelayMs = 1_500;
const stopGraceMs = 1_000; // of the three seconds that the application waits for all
const LIMITS = HVCHAT_ACCOUNTS_LIMITS;

export function createChatLogins(deps: ChatLoginsDeps) {
  const { userData, secrets, account, owner, urls, hub, now, random, timers, log } = deps;
  const { installId } = account;
  const onListenerError = (err: unknown) => log.warn('pendengar login chat melempar error', { err });
  const changedEvent = createEvent<void>(onListenerError);
  const added = createEvent<string>(onListenerError);
  const betaRead = createEvent<{ slot: string; access: boolean }>(onListenerError);
  const ends = createEndings();
  let hasStopped = false;
  const isStopped = () => hasStopped;

  const primary = () =>
    attempt(
      () => identityOf(account.status()),
      () => null,
    );
  const isOwnerConfirmed = () =>
    attempt(
      () => owner.state() === 'ok' && !owner.awaitingEvaluation(),
      () => false,
    );

  let isChanged = false;
  let lastTold = '';
  /** Several changes of one moment are told once. */
  function changed() {
    if (isChanged) return;
    isChanged = true;
    queueMicrotask(() => {
      isChanged = false;
      ports.announce();
      const primaries = book.index.slots.filter(({ role }) => role === 'primary');
      const told = JSON.stringify([list(), adding.state(), beta.read(), primaries]);
      if (told === lastTold) return;
      lastTold = told;
      changedEvent.emit();
    });
  }

  const api = createApiClient({ fetch: deps.fetch, apiUrl: urls.api, timers, now }, deps.app.version);
  const store = createLoginStore({ userData, secrets, now, log: log.child('store') });
  const revocations = createRevocations({ store, api, installId, now, log, isStopped });
  const book = createLoginBook({ store, mayRemoveRecords: revocations.isSaved, now, log });
  const primarySlots = createPrimarySlots({ book, now, log });
  const context: LoginsContext = {
    api,
    book,
    store,
    revocations,
    installId,
    primary,
    visible: () => (loading.isLoaded() ? visibleExtras(book.index, primary()) : []),
    changed,
    isStopped,
    now,
    timers,
    log,
  };
  const loading = createLoading(context, { primarySlots, onProgress: () => void validateAll('start') });
  const beta = createPrimaryBeta({ book, primary, changed, loading });
  const tokens = createSlotTokens(context);
  const ports = createLoginPorts(context, { tokens, isOwnerConfirmed });
  const removing = createRemoving(context, { loading, tokens, cancelAdding: () => adding.cancel('primary') });
  const adding = createAdding(context, {
    loading,
    removing,
    primarySlots,
    isOwnerConfirmed,
    accessToken: account.accessToken,
    isOffline: () => account.status().offline,
    appOrigin: urls.app,
    openBrowser: (address) =>
      deps.openPrivately(address).then(
        () => true,
        (error) => {
          log.warn('peramban gagal dibuka', { errorCode: errorCodeOf(error) });
          return false;
        },
      ),
    onAdded: added.emit,
  });
  const validateAll = createValidation(context, { loading, removing, tokens, onBeta: betaRead.emit });

  function list() {
    loading.ensureLoaded();
    return ports.list();
  }
  /** A further account has one only while it is shown. */
  function entryOf(slot: string) {
    loading.ensureLoaded();
    return [...book.index.slots.filter(({ role }) => role === 'primary'), ...context.visible()].find(
      (entry) => entry.slot === slot,
    );
  }

  /** What could not be read or written before may work now. */
  function lookAgain(reason: ValidationReason) {
    loading.ensureLoaded();
    book.flush();
    void validateAll(reason);
  }

  /** Another sign-in of the application's own account, or none. */
  function followPrimary() {
    adding.followPrimary();
    loading.ensureLoaded();
    removing.cleanUp();
    changed();
  }

  return Object.freeze({
    /** The further accounts. */
    list,
    /** Null where no further account has that slot. */
    port(slot: string) {
      loading.ensureLoaded();
      return ports.port(slot);
    },
    /** Of the application's own account; the same in every run. */
    primarySlot(accountId: string) {
      loading.ensureLoaded();
      return primarySlots.of(accountId);
    },
    /** With the primary one. */
    maxAccounts: beta.maxAccounts,

    adding: adding.state,
    addStart: adding.start,
    addCancel: () => adding.cancel('user'),
    /** Ends its login and forgets it. Its chats are for the caller. */
    async remove(slot: string): Promise<HvChatResult> {
      const entry = entryOf(slot);
      if (!entry) return { ok: false, error: 'unavailable' };
      if (entry.role === 'primary') return { ok: false, error: 'forbidden', detail: 'primary_account' };
      if (book.busySlots.has(slot)) return { ok: false, error: 'busy' };
      if (adding.isFor(slot)) adding.cancel('removed');
      if ((await removing.dropExtra(slot, 'logout', { force: true })) === 'busy') return { ok: false, error: 'busy' };
      log.info('akun tambahan dikeluarkan dari PC ini');
      return { ok: true, value: null };
    },
    signOutAll: removing.signOutAll,
    /**
     * Whether a file must outlive a wipe: signed-out logins wait in it until the server has heard of them, or it holds
     * one that cannot be read now, and is signed out later.
     */
    needsFile: (name: string) =>
      name === 'revoke.bin' ||
      (isHvChatSlot(basename(name, '.bin')) && !(loading.isComplete() && revocations.isSaved())),
    /** The files are gone, and nothing of their owner must come back into new ones. */
    forgetOwner() {
      book.index.slots = [];
      book.index.primaryBeta = null;
      changed();
    },

    prefs(slot: string) {
      const entry = entryOf(slot);
      return entry ? { customLabel: entry.label, notify: entry.notify } : null;
    },
    async setPrefs(
      slot: string,
      { label, notify }: { label?: string | null; notify?: boolean },
    ): Promise<HvChatResult> {
      const entry = entryOf(slot);
      if (!entry) return { ok: false, error: 'unavailable' };
      if (typeof label === 'string' && deviceLabelProblem(label) !== null)
        return { ok: false, error: 'invalid_argument' };
      if (label !== undefined) entry.label = label?.trim() ?? null;
      if (notify !== undefined) entry.notify = notify;
      book.saveRecord(slot);
      book.persistIndex();
      changed();
      return { ok: true, value: null };
    },

    /** The primary account's own chat has heard how it stands. */
    notePrimaryBeta: beta.note,
    noteAccountsMax: beta.noteMax,

    validateAll,
    /** Another list, another state of adding, or other preferences. */
    onChange: (listener: () => void) => changedEvent.on(listener),
    onAdded: added.on,
    onSlotBeta: betaRead.on,

    start() {
      loading.ensureLoaded();
      const hubNews = createTimerSlot(timers);
      ends.add(
        account.onSignedOut((reason) => void removing.signOutAll(reason)),
        account.onChange(followPrimary),
        owner.onChange(changed),
        hub.onAccountChanged(() => {
          if (hubNews.isSet()) return;
          const delayMs = LIMITS.accountChangedDelayMs + Math.floor(random() * LIMITS.accountChangedJitterMs);
          hubNews.set(delayMs, () => validateAll('account_changed'));
        }),
        hubNews.cancel,
        deps.onWindowFocus(() => lookAgain('focus')),
        deps.onWake(() => lookAgain('wake')),
        timers.every(LIMITS.periodicCheckMs, () => void validateAll('periodic')),
        timers.after(startCheckDelayMs, () => void validateAll('start')),
      );
      removing.cleanUp();
      changed();
      log.info('modul login chat aktif', { accounts: book.extras().length, isSealed: store.isOpen() });
    },
    async stop() {
      // An account that is just being added may still be kept, and so may what a running rotation brings.
      await withTimeLimit(timers, stopGraceMs, adding.settled(), () => {});
      adding.cancel('stop');
      hasStopped = true;
      ends.endAll();
      loading.stop();
      await withTimeLimit(timers, stopGraceMs, tokens.allSettled(), () => {});
      revocations.flush();
      book.flush();
    },
  });
}
