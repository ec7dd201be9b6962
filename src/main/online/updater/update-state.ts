// Where the update stands, with the words for what went wrong.
import { DOWNLOAD_PAGE_URL } from '../../../shared/base/identifiers';
import type { Lang } from '../../../shared/base/language';
import type { UpdateStatus } from '../../../shared/online/update-status';
import type { Logger } from '../../base/logging/log';
import { isNewRejection, type RememberedRejection, type UpdateMemory } from './memory/update-memory';
import { classifyUpdateError } from './texts/update-failures';
import { rejectionMessage, updateErrorMessage } from './texts/update-texts';
import type { UpdateRecord } from './update-record';

export type Rejected = Omit<RememberedRejection, 'at'>;
export type UpdateStateDeps = {
  record: UpdateRecord;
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

export function createUpdateState({ record, memory, lang, onRejected, now, log }: UpdateStateDeps) {
  const wordsFor = ({ errorCode, rejected }: UpdateStatus): string | null => {
    if (!errorCode) return null;
    if (rejected && errorCode === 'signature')
      return rejectionMessage(rejected as RememberedRejection, lang(), DOWNLOAD_PAGE);
    return updateErrorMessage(errorCode as ReturnType<typeof classifyUpdateError>, lang());
  };
  function setError(changes: Partial<UpdateStatus>) {
    const next = { ...record.get(), state: 'error', progress: null, ...changes } as const;
    record.set({ ...next, error: wordsFor(next) });
  }

  return Object.freeze({
    ...record,
    fail(error: unknown) {
      const errorCode = classifyUpdateError(error);
      log.warn('pembaruan gagal', { errorCode, err: error });
      setError({ errorCode }); // what was refused before still is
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
      const status = record.get();
      if (status.state === 'error') record.set({ error: wordsFor(status) });
    },
  });
}
