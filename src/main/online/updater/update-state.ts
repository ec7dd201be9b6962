// The one record of where the update stands, and the words for what went wrong.
import { createEvent } from '../../../shared/base/event';
import { DOWNLOAD_PAGE_URL } from '../../../shared/base/identifiers';
import type { Lang } from '../../../shared/base/language';
import type { UpdateStatus } from '../../../shared/online/update-status';
import type { Logger } from '../../base/logging/log';
import { isNewRejection, type RememberedRejection, type UpdateMemory } from './memory/update-memory';
import { classifyUpdateError } from './texts/update-failures';
import { rejectionMessage, updateErrorMessage } from './texts/update-texts';

export type Rejected = Omit<RememberedRejection, 'at'>;
export type UpdateStateDeps = {
  initial: UpdateStatus;
  memory: Pick<UpdateMemory, 'get' | 'save'>;
  lang: () => Lang;
  /** Told of a refused release, once a day. */
  onRejected: (rejected: Rejected) => void;
  now: () => number;
  log: Logger;
};
export type UpdateStateKeeper = ReturnType<typeof createUpdateState>;

export const NO_ERROR = { error: null, errorCode: null } as const;
const DOWNLOAD_PAGE = DOWNLOAD_PAGE_URL.replace(/^https?:\/\//, '');

export function createUpdateState({ initial, memory, lang, onRejected, now, log }: UpdateStateDeps) {
  const changed = createEvent<UpdateStatus>((err) => log.warn('pendengar status pembaruan melempar error', { err }));
  let status = Object.freeze(initial);

  function set(changes: Partial<UpdateStatus>) {
    status = Object.freeze({ ...status, ...changes });
    changed.emit(status);
  }
  const wordsFor = ({ errorCode, rejected }: UpdateStatus): string | null => {
    if (!errorCode) return null;
    if (rejected) return rejectionMessage(rejected as RememberedRejection, lang(), DOWNLOAD_PAGE);
    return updateErrorMessage(errorCode as ReturnType<typeof classifyUpdateError>, lang());
  };
  function setError(changes: Partial<UpdateStatus>) {
    const next = { ...status, state: 'error', progress: null, ...changes } as const;
    set({ ...next, error: wordsFor(next) });
  }

  return Object.freeze({
    get: () => status,
    set,
    onChange: changed.on,
    fail(error: unknown) {
      const errorCode = classifyUpdateError(error);
      log.warn('pembaruan gagal', { errorCode, err: error });
      setError({ errorCode, rejected: null });
    },
    reject(rejected: Rejected) {
      log.warn('pembaruan ditolak verifikasi rilis', rejected);
      const { lastRejected } = memory.get();
      let known = lastRejected;
      if (!known || isNewRejection(known, rejected, now())) {
        known = { ...rejected, at: new Date(now()).toISOString() };
        memory.save({ lastRejected: known });
        onRejected(rejected);
      }
      setError({ version: null, errorCode: 'signature', rejected: known });
    },
    /** The language is another one now. */
    retell() {
      if (status.state === 'error') set({ error: wordsFor(status) });
    },
  });
}
