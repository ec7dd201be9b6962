// The chat accounts of this computer, and what the user chose for them. The application's own account needs no login
// here; those of the further ones are loaded once there are any.
import type { App, Secrets, Session, Shell } from '../../../host/api';
import { attempt } from '../../../shared/base/attempt';
import { createEndings } from '../../../shared/base/endings';
import { createEvent } from '../../../shared/base/event';
import { loadOnce } from '../../../shared/base/load-once';
import { HVCHAT_ACCOUNTS_LIMITS } from '../../../shared/chat/account-limits';
import { deviceLabelProblem } from '../../../shared/chat/chat-labels';
import type { HvChatResult } from '../../../shared/chat/chat-result';
import type { Logger } from '../../base/logging/log';
import type { Timers } from '../../base/timing/timers';
import type { AccountUrls } from '../../online/account/account-urls';
import type { AccountService } from '../../online/account/contract';
import type { HubClient } from '../../online/hub/contract';
import type { OwnerGate } from '../../online/owner/contract';
import { errorCodeOf } from '../sessions/data/chat-folder';
import type { FurtherLogins } from './further-logins';
import { createIndexLoading } from './index-loading';
import { createLoginBook } from './login-book';
import type { LoginIndex } from './login-records';
import { betaOf, identityOf, maxAccountsOf } from './login-rules';
import { createLoginStore } from './login-store';
import { createPrimarySlots } from './primary-slots';
import type { ValidationReason } from './validation';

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

const LIMITS = HVCHAT_ACCOUNTS_LIMITS;

export function createChatLogins(deps: ChatLoginsDeps) {
  const { userData, secrets, account, owner, now, timers, log } = deps;
  const onListenerError = (err: unknown) => log.warn('pendengar login chat melempar error', { err });
  const changedEvent = createEvent<void>(onListenerError);
  const added = createEvent<string>(onListenerError);
  const betaRead = createEvent<{ slot: string; access: boolean }>(onListenerError);
  const ends = createEndings();
  let isStarted = false;
  let isStopped = false;
  /** Null as long as there were none. */
  let further: FurtherLogins | null = null;
  /** Accounts that are on the disk may be missing in the list until then. */
  let listing: Promise<unknown> = Promise.resolve();

  const store = createLoginStore({ userData, secrets, now, log: log.child('store') });
  const book = createLoginBook({
    store,
    mayRemoveRecords: () => further?.areRevocationsSaved() === true,
    now,
    log,
  });
  const primarySlots = createPrimarySlots({ book, now, log });
  const index = createIndexLoading(
    { book, store, isStopped: () => isStopped, timers, log },
    {
      primarySlots,
      onLoaded() {
        changed();
        loadIfAny();
      },
    },
  );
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
      further?.announce();
      const told = JSON.stringify([
        further?.list(),
        further?.adding(),
        betaOf(book.index, primary()),
        book.index.slots.filter(({ role }) => role === 'primary'),
      ]);
      if (told === lastTold) return;
      lastTold = told;
      changedEvent.emit();
    });
  }

  const loadFurther = loadOnce(async () => {
    const { createFurtherLogins } = await import('./further-logins');
    further = createFurtherLogins(deps, {
      book,
      store,
      primary,
      changed,
      isStopped: () => isStopped,
      index,
      primarySlots,
      isOwnerConfirmed,
      onAdded: added.emit,
      onBeta: betaRead.emit,
    });
    if (isStarted && !isStopped) further.start();
    changed();
    return further;
  });

  const noteFailure = (error: unknown) =>
    log.error('login akun tambahan gagal dimuat', { errorCode: errorCodeOf(error) });
  /** Their files are seen also while the keyring is closed. */
  function loadIfAny() {
    const hasAny = store.hasRecords() || book.extras().length > 0 || book.index.cascade !== null;
    if (hasAny) listing = loadFurther().catch(noteFailure);
  }
  const signOutAll = async (reason: Parameters<FurtherLogins['signOutAll']>[0]) =>
    (await loadFurther()).signOutAll(reason);

  function entryOf(slot: string) {
    index.load();
    return book.index.slots.find((known) => known.slot === slot && known.role === 'primary') ?? further?.entry(slot);
  }

  function noteBeta(
    change: (before: ReturnType<typeof betaOf>) => Omit<NonNullable<LoginIndex['primaryBeta']>, 'digest'>,
  ) {
    const identity = primary();
    if (!identity) return;
    index.load();
    const next = { digest: identity.digest, ...change(betaOf(book.index, identity)) };
    if (JSON.stringify(next) === JSON.stringify(book.index.primaryBeta)) return;
    book.index.primaryBeta = next;
    book.save();
    changed();
  }
  const checkedMax = (max: number | null | undefined) =>
    Number.isInteger(max) && max! >= 1 && max! <= LIMITS.hardMax ? max! : null;

  function catchUp() {
    index.load();
    book.flush();
  }

  return Object.freeze({
    /** The further accounts. */
    list: () => further?.list() ?? [],
    port: (slot: string) => further?.port(slot) ?? null,
    whenListed: () => listing,
    /** Of the application's own account; the same in every run. */
    primarySlot(accountId: string) {
      index.load();
      return primarySlots.of(accountId);
    },
    /** With the primary one. */
    maxAccounts: () => maxAccountsOf(betaOf(book.index, primary())),

    adding: () => further?.adding() ?? null,
    addStart: async (target: { relogin: string } | null) => (await loadFurther()).addStart(target),
    addCancel: () => further?.addCancel(),
    /** Ends its login and forgets it. Its chats are for the caller. */
    async remove(slot: string): Promise<HvChatResult> {
      if (entryOf(slot)?.role === 'primary') return { ok: false, error: 'forbidden', detail: 'primary_account' };
      return further?.remove(slot) ?? { ok: false, error: 'unavailable' };
    },
    signOutAll,
    /**
     * Whether a file must outlive a wipe: signed-out logins wait in it until the server has heard of them, or it holds
     * one that cannot be read now, and is signed out later.
     */
    needsFile: (name: string) => further?.needsFile(name) ?? true,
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
      book.save();
      changed();
      return { ok: true, value: null };
    },

    /** The primary account's own chat has heard how it stands. A maximum that it was not told stays. */
    notePrimaryBeta: ({ access, accountsMax }: { access: boolean; accountsMax: number | null }) =>
      noteBeta((before) => ({ access, maxSeen: checkedMax(accountsMax) ?? before?.maxSeen ?? null })),
    noteAccountsMax(max: number) {
      const maxSeen = checkedMax(max);
      if (maxSeen !== null) noteBeta((before) => ({ access: before?.access ?? false, maxSeen }));
    },

    validateAll: async (reason: ValidationReason) => further?.validateAll(reason),
    /** Another list, another state of adding, or other preferences. */
    onChange: (listener: () => void) => changedEvent.on(listener),
    onAdded: added.on,
    onSlotBeta: betaRead.on,

    start() {
      isStarted = true;
      index.load();
      ends.add(
        account.onSignedOut((reason) => void signOutAll(reason).catch(noteFailure)),
        account.onChange(() => {
          index.load();
          further?.followPrimary();
          changed();
        }),
        owner.onChange(changed),
        deps.onWindowFocus(catchUp),
        deps.onWake(catchUp),
      );
      if (further) further.start();
      else loadIfAny();
      changed();
      log.info('modul login chat aktif', { accounts: book.extras().length, isSealed: store.isOpen() });
    },
    async stop() {
      await further?.endAdding();
      isStopped = true;
      ends.endAll();
      index.stop();
      await further?.stop();
      book.flush();
    },
  });
}
