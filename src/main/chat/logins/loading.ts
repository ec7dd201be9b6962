// Reads the index of the chat accounts and the records of the further ones once the keyring is open, and brings them into
// agreement. What cannot be read now is left alone, and read later.
import { HVCHAT_ACCOUNTS_LIMITS } from '../../../shared/chat/account-limits';
import { createTimerSlot } from '../../base/timing/timer-slot';
import { ownerDigest } from '../../online/owner/owner-file';
import type { ExtraEntry, SlotFile, SlotLogin } from './login-records';
import type { Salvage } from './login-store';
import type { LoginsContext } from './logins-context';
import type { PrimarySlots } from './primary-slots';

export type Loading = ReturnType<typeof createLoading>;

export type LoadingDeps = {
  primarySlots: Pick<PrimarySlots, 'merge'>;
  /** What could not be read before is known now. */
  onProgress: () => void;
};

const MAX_EXTRAS = HVCHAT_ACCOUNTS_LIMITS.hardMax - 1;
const storeRetryMs = 30_000;
const storeRetryMaxMs = 300_000;

export function createLoading(
  {
    book,
    store,
    revocations,
    changed,
    isStopped,
    timers,
    log,
  }: Pick<LoginsContext, 'book' | 'store' | 'revocations' | 'changed' | 'isStopped' | 'timers' | 'log'>,
  { primarySlots, onProgress }: LoadingDeps,
) {
  /** While it waits, nothing is read. */
  const retry = createTimerSlot(timers);
  let retries = 0;
  /** The index is read before the records. */
  let areRecordsRead = false;
  /** Their records could not be read. */
  const unresolved = new Set<string>();
  const progress = () => JSON.stringify([areRecordsRead, revocations.read(), [...unresolved].sort()]);

  function readLater() {
    if (retry.isSet() || isStopped()) return;
    const before = progress();
    retry.set(Math.min(storeRetryMs * 2 ** retries++, storeRetryMaxMs), () => {
      if (ensureLoaded()) reloadMissingCreds();
      if (progress() !== before) onProgress();
      if (!retry.isSet()) retries = 0;
    });
  }

  function read(slot: string) {
    const record = store.loadSlot(slot);
    if (record.status === 'unavailable') unresolved.add(slot);
    else unresolved.delete(slot);
    return record;
  }

  function revoke(login: Salvage | SlotLogin | null) {
    if (login)
      revocations.queueRevoke(
        login.refreshToken,
        'expiresAt' in login ? login.expiresAt : login.refreshExpiresAt,
        'logout',
      );
  }

  /** Its removal had begun when the application ended. One that was only issued has proven to be saved. */
  function isBeingRemoved(login: SlotLogin | null) {
    const pending = login && revocations.find(login.refreshToken);
    if (pending?.origin === 'issued') revocations.drop(pending.refreshToken);
    return Boolean(pending && pending.origin !== 'issued');
  }

  function take(entry: ExtraEntry, { account, parent, meta, login }: SlotFile) {
    Object.assign(entry, { account, parent, ...meta, ended: login === null });
    book.setLogin(entry.slot, login);
  }

  function reconcile(entry: ExtraEntry) {
    const { slot } = entry;
    const record = read(slot);
    if (record.status === 'unavailable') return;
    const file = record.status === 'ok' ? record.value : null;
    if (record.status === 'missing' || (file && isBeingRemoved(file.login))) {
      log.warn('akun tambahan yang sedang dikeluarkan dituntaskan', { account: book.nameOf(slot) });
      if (file) book.removeRecord(slot);
      return book.forget(slot);
    }
    if (file?.account.id === entry.account.id) return take(entry, file);
    const left = record.status === 'unreadable' ? record.salvage : (file?.login ?? null);
    revoke(left);
    log.warn('catatan akun tambahan tidak terbaca; login dianggap berakhir (data tetap)', { isRevoked: left !== null });
    book.setLogin(slot, null);
    entry.ended = true;
    book.saveRecord(slot);
  }

  /** For a record that the index does not name. */
  function adopt(slot: string) {
    if (book.extra(slot)) return;
    const record = read(slot);
    if (record.status === 'unreadable') return revoke(record.salvage);
    if (record.status !== 'ok') return;
    const { account, parent, meta, login } = record.value;
    if (isBeingRemoved(login)) return book.removeRecord(slot);
    const digest = ownerDigest(account.id);
    const extras = book.extras();
    const isTaken = book.index.slots.some((entry) => entry.slot === slot);
    if (isTaken || extras.length >= MAX_EXTRAS || extras.some((entry) => entry.digest === digest)) {
      log.warn('catatan akun tambahan ganda/berlebih; login itu dicabut');
      revoke(login);
      return book.removeRecord(slot);
    }
    book.index.slots.push({ role: 'extra', slot, digest, account, parent, ended: login === null, ...meta });
    book.setLogin(slot, login);
  }

  function readAll(work: () => void) {
    const before = JSON.stringify(book.index);
    work();
    if (JSON.stringify(book.index) !== before) book.persistIndex();
    if (unresolved.size > 0) readLater();
    changed();
  }

  function loadIndex(): boolean {
    if (book.isLoaded()) return true;
    if (retry.isSet() || !store.isOpen()) return false;
    const index = store.loadIndex();
    if (index.status === 'unavailable') {
      readLater();
      return false;
    }
    if (index.status === 'unreadable') log.warn('indeks akun HV Chat dibangun ulang dari catatan slot');
    const noted = book.index;
    book.load(index.status === 'ok' ? index.value : { v: 1, slots: [], primaryBeta: null, cascade: null });
    const before = JSON.stringify(book.index);
    primarySlots.merge(noted);
    if (JSON.stringify(book.index) !== before || index.status === 'unreadable') book.persistIndex();
    changed();
    return true;
  }

  /** Answers whether all accounts are known. The application's own one may be known before. */
  function ensureLoaded(): boolean {
    if (areRecordsRead) return true;
    if (isStopped() || !loadIndex() || retry.isSet() || !store.isOpen()) return false;
    if (!revocations.read()) {
      readLater();
      return false;
    }
    areRecordsRead = true;
    readAll(() => {
      for (const entry of book.extras()) reconcile(entry);
      for (const slot of store.slotFiles()) adopt(slot);
    });
    if (book.index.cascade) log.warn('kaskade akun tambahan belum selesai; diselesaikan dulu');
    return true;
  }

  function reloadMissingCreds() {
    if (!areRecordsRead || retry.isSet() || !store.isOpen()) return;
    readAll(() => {
      for (const entry of book.extras()) {
        const { slot, ended } = entry;
        if (!ended && !book.login(slot) && !book.busySlots.has(slot)) reconcile(entry);
        else unresolved.delete(slot);
      }
      for (const slot of [...unresolved]) adopt(slot);
    });
  }

  return Object.freeze({
    ensureLoaded,
    isLoaded: () => areRecordsRead,
    reloadMissingCreds,
    /** No record is left that could hold a login which nobody knows of. */
    isComplete: () => areRecordsRead && unresolved.size === 0,
    /**
     * The login of an account that is about to go; undefined when nobody can say now. `force` reads even while the
     * records are left alone.
     */
    loginOnDisk(slot: string, force: boolean): Salvage | null | undefined {
      if (retry.isSet() && !force) return undefined;
      const record = read(slot);
      if (record.status === 'unavailable') {
        readLater();
        return undefined;
      }
      if (record.status === 'unreadable') return record.salvage;
      const login = record.status === 'ok' ? record.value.login : null;
      return login && { refreshToken: login.refreshToken, expiresAt: login.refreshExpiresAt };
    },
    forget: (slot: string) => void unresolved.delete(slot),
    stop: retry.cancel,
  });
}
