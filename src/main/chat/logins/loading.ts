// Reads the records of the further accounts, and brings them and the index into agreement. What cannot be read now is
// left alone, and read later.
import { HVCHAT_ACCOUNTS_LIMITS } from '../../../shared/chat/account-limits';
import { ownerDigest } from '../../online/owner/owner-file';
import type { IndexLoading } from './index-loading';
import type { ExtraEntry, SlotFile, SlotLogin } from './login-records';
import type { Salvage } from './login-store';
import type { LoginsContext } from './logins-context';

export type Loading = ReturnType<typeof createLoading>;

const MAX_EXTRAS = HVCHAT_ACCOUNTS_LIMITS.hardMax - 1;

export function createLoading(
  { book, store, revocations, changed, isStopped, log }: Omit<LoginsContext, 'primary' | 'visible' | 'api'>,
  { index, onProgress }: { index: IndexLoading; onProgress: () => void },
) {
  let isLoaded = false;
  /** Their records could not be read. */
  const unresolved = new Set<string>();
  const progress = () => JSON.stringify([isLoaded, revocations.read(), [...unresolved].sort()]);

  function defer() {
    const before = progress();
    index.readLater(() => {
      if (load()) readMissing();
      if (progress() !== before) onProgress();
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
      revocations.queue(login.refreshToken, 'expiresAt' in login ? login.expiresAt : login.refreshExpiresAt, 'logout');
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
    if (JSON.stringify(book.index) !== before) book.save();
    if (unresolved.size > 0) defer();
    changed();
  }

  /** Answers whether the accounts are known. */
  function load(): boolean {
    if (isLoaded) return true;
    if (isStopped() || !index.load() || index.isWaiting() || !store.isOpen()) return false;
    if (!revocations.read()) {
      defer();
      return false;
    }
    isLoaded = true;
    readAll(() => {
      for (const entry of book.extras()) reconcile(entry);
      for (const slot of store.slots()) adopt(slot);
    });
    if (book.index.cascade) log.warn('kaskade akun tambahan belum selesai; diselesaikan dulu');
    return true;
  }

  function readMissing() {
    if (!isLoaded || index.isWaiting() || !store.isOpen()) return;
    readAll(() => {
      for (const entry of book.extras()) {
        const { slot, ended } = entry;
        if (!ended && !book.login(slot) && !book.busy.has(slot)) reconcile(entry);
        else unresolved.delete(slot);
      }
      for (const slot of [...unresolved]) adopt(slot);
    });
  }

  return Object.freeze({
    load,
    isLoaded: () => isLoaded,
    readMissing,
    /** No record is left that could hold a login which nobody knows of. */
    isComplete: () => isLoaded && unresolved.size === 0,
    /**
     * The login of an account that is about to go; undefined when nobody can say now. `force` reads even while the
     * records are left alone.
     */
    loginOnDisk(slot: string, force: boolean): Salvage | null | undefined {
      if (index.isWaiting() && !force) return undefined;
      const record = read(slot);
      if (record.status === 'unavailable') {
        defer();
        return undefined;
      }
      if (record.status === 'unreadable') return record.salvage;
      const login = record.status === 'ok' ? record.value.login : null;
      return login && { refreshToken: login.refreshToken, expiresAt: login.refreshExpiresAt };
    },
    forget: (slot: string) => void unresolved.delete(slot),
  });
}
