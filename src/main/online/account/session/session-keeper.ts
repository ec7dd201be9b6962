// Holds the sign-in and seals each change of it. Without a keyring it lives in memory until the application ends.
import type { AccountContext } from '../account-context';
import type { AccountStore } from './account-store';
import { type AccountSession, isSameLogin, type Profile } from './session-record';

export type SessionKeeper = ReturnType<typeof createSessionKeeper>;

export function createSessionKeeper({ error, now, log }: AccountContext, store: AccountStore) {
  let session: AccountSession | null = null;
  let saving: 'sealed' | 'memory_only' | 'failed' = 'sealed';
  let isStorageWaiting = false;

  function persist() {
    if (!session) return;
    error.clear('storage_failed');
    if (!store.secureAvailable()) {
      if (saving !== 'memory_only') log.warn('tanpa keyring login hanya berlaku sampai aplikasi ditutup');
      saving = 'memory_only';
      return;
    }
    try {
      store.save({ ...session, savedAt: new Date(now()).toISOString() });
      if (saving !== 'sealed') log.info('login kini tersimpan');
      saving = 'sealed';
    } catch (err) {
      saving = 'failed';
      error.record('storage_failed');
      log.error('login gagal disimpan', { err });
    }
  }

  function set(next: AccountSession) {
    session = next;
    isStorageWaiting = false;
    persist();
  }

  return Object.freeze({
    get: () => session,
    /** Ask after every wait: the person may have signed out, or in again. */
    isStill: (login: AccountSession) => isSameLogin(session, login),
    isMemoryOnly: () => saving === 'memory_only',
    /** A sealed sign-in lies on the disk, and the keyring is not open. */
    storageWaiting: () => isStorageWaiting,
    set,
    setProfile(profile: Profile) {
      if (session) set({ ...session, profile });
    },
    persistIfUnsaved() {
      if (saving !== 'sealed') persist();
    },
    /** True: there is a session now. */
    loadStored(): boolean {
      const loaded = store.load();
      isStorageWaiting = loaded.status === 'unavailable';
      if (isStorageWaiting) error.record('secure_storage');
      else error.clear('secure_storage');
      if (loaded.status === 'unreadable') error.record('invalid_grant');
      if (loaded.status !== 'ok') return false;
      session = loaded.session;
      log.info('login tersimpan dimuat', { desktopClientId: session.desktopClientId });
      return true;
    },
    forget() {
      session = null;
      saving = 'sealed';
      store.clear();
    },
  });
}
