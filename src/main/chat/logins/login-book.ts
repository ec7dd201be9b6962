// The chat accounts of this computer: in memory, and written back at each change. A write that fails is owed.
import { randomBytes } from 'node:crypto';
import { HVCHAT_SLOT_BYTES } from '../../../shared/chat/account-limits';
import type { Logger } from '../../base/logging/log';
import { errorCodeOf } from '../sessions/data/chat-folder';
import type { ExtraEntry, LoginIndex, SlotLogin } from './login-records';
import type { LoginStore } from './login-store';

export type LoginBook = ReturnType<typeof createLoginBook>;

export type LoginBookDeps = {
  store: LoginStore;
  /** The logins of records that go are in the queue on the disk. */
  mayRemoveRecords: () => boolean;
  now: () => number;
  log: Logger;
};

export function createLoginBook({ store, mayRemoveRecords, now, log }: LoginBookDeps) {
  let index: LoginIndex = { v: 1, slots: [], primaryBeta: null, cascade: null };
  /** Nothing is written before it was read. */
  let isLoaded = false;
  let owesIndex = false;
  const owedRecords = new Set<string>();
  const owedRemovals = new Set<string>();
  const logins = new Map<string, SlotLogin>();
  /** Being signed out and removed. */
  const busySlots = new Set<string>();
  const checkedAt = new Map<string, number>();
  const names = new Map<string, string>();

  const extras = () => index.slots.filter((entry) => entry.role === 'extra');
  const extra = (slot: string) => extras().find((entry) => entry.slot === slot);

  function persistIndex() {
    if (!isLoaded) return;
    try {
      store.saveIndex(index);
      owesIndex = false;
    } catch (error) {
      owesIndex = true;
      log.error('indeks akun HV Chat gagal disimpan (dicoba lagi nanti)', { errorCode: errorCodeOf(error) });
    }
  }

  /** Throws when it fails. */
  function writeRecord({ slot, account, parent, label, notify, addedAt }: ExtraEntry, login: SlotLogin | null) {
    const savedAt = new Date(now()).toISOString();
    store.saveSlot({ v: 2, slot, account, parent, meta: { label, notify, addedAt }, login, savedAt });
    owedRecords.delete(slot);
    owedRemovals.delete(slot);
  }

  function saveRecord(slot: string) {
    const entry = extra(slot);
    const login = logins.get(slot) ?? null;
    // A live one without a login was not read yet, and must not be written over.
    if (!isLoaded || !entry || (!entry.ended && !login)) return;
    try {
      writeRecord(entry, login);
    } catch (error) {
      owedRecords.add(slot);
      log.error('catatan akun tambahan gagal disimpan (dipakai di memori)', { errorCode: errorCodeOf(error) });
    }
  }

  function removeRecord(slot: string) {
    if (mayRemoveRecords() && store.removeSlot(slot)) owedRemovals.delete(slot);
    else owedRemovals.add(slot);
  }

  return Object.freeze({
    /** Change it, then `save`. */
    get index() {
      return index;
    },
    isLoaded: () => isLoaded,
    load(read: LoginIndex) {
      index = read;
      isLoaded = true;
    },
    extras,
    extra,
    persistIndex,
    writeRecord,
    saveRecord,
    removeRecord,
    flush() {
      if (owesIndex) persistIndex();
      for (const slot of [...owedRecords]) saveRecord(slot);
      for (const slot of [...owedRemovals]) removeRecord(slot);
    },

    login: (slot: string) => logins.get(slot),
    setLogin(slot: string, login: SlotLogin | null) {
      if (login) logins.set(slot, login);
      else logins.delete(slot);
    },
    /** The entry and all that is known of it; its record is for the caller. */
    forget(slot: string) {
      index.slots = index.slots.filter((entry) => entry.slot !== slot || entry.role !== 'extra');
      logins.delete(slot);
      owedRecords.delete(slot);
      checkedAt.delete(slot);
    },

    busySlots,
    checkedAt,
    newSlot(isTaken: (slot: string) => boolean): string {
      for (;;) {
        const slot = randomBytes(HVCHAT_SLOT_BYTES).toString('hex');
        if (!isTaken(slot) && !index.slots.some((entry) => entry.slot === slot)) return slot;
      }
    },
    /** A slot's id never stands in the log. */
    nameOf(slot: string) {
      if (!names.has(slot)) names.set(slot, `tambahan${names.size + 1}`);
      return names.get(slot)!;
    },
  });
}
