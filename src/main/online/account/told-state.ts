// Tells the account's state whenever it has changed. The latest error, and whether the server can be reached, live here.
import { createEvent } from '../../../shared/base/event';
import type { AccountState } from '../../../shared/online/account-state';
import type { Logger } from '../../base/logging/log';
import type { AccountErrorCode } from './account-texts';

export type ToldStateDeps = {
  /** With what the other parts know. */
  read: () => AccountState;
  describeError: (code: AccountErrorCode) => string;
  log: Logger;
};

export function createToldState({ read, describeError, log }: ToldStateDeps) {
  const changed = createEvent<AccountState>((err) => log.warn('pendengar akun gagal', { err }));
  let error: { code: AccountErrorCode; message: string } | null = null;
  let isOffline = false;
  let lastTold = '';
  let isTelling = false;

  return Object.freeze({
    onChange: changed.on,
    isOffline: () => isOffline,
    setOffline(value: boolean) {
      isOffline = value;
    },
    error: () => error,
    recordError(code: AccountErrorCode) {
      error = { code, message: describeError(code) };
    },
    clearError(...onlyThese: AccountErrorCode[]) {
      if (error && (onlyThese.length === 0 || onlyThese.includes(error.code))) error = null;
    },

    /** A listener may change the state again; all listeners then hear the two states in their order. */
    publish() {
      if (isTelling) return;
      isTelling = true;
      try {
        for (;;) {
          const state = read();
          if (JSON.stringify(state) === lastTold) return;
          lastTold = JSON.stringify(state);
          changed.emit(state);
        }
      } catch (err) {
        log.error('keadaan akun gagal disusun', { err });
      } finally {
        isTelling = false;
      }
    },
  });
}
