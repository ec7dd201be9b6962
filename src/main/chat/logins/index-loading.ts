// Reads the index of the chat accounts once the keyring is open. What cannot be read now is left alone, and read later.
import { createTimerSlot } from '../../base/timing/timer-slot';
import type { LoginsContext } from './logins-context';
import type { PrimarySlots } from './primary-slots';

export type IndexLoading = ReturnType<typeof createIndexLoading>;

const RETRY_MS = 30_000;
const MAX_RETRY_MS = 300_000;

export function createIndexLoading(
  { book, store, isStopped, timers, log }: Pick<LoginsContext, 'book' | 'store' | 'isStopped' | 'timers' | 'log'>,
  { primarySlots, onLoaded }: { primarySlots: PrimarySlots; onLoaded: () => void },
) {
  /** While it waits, nothing is read. */
  const retry = createTimerSlot(timers);
  let retries = 0;

  function readLater(read: () => void) {
    if (retry.isSet() || isStopped()) return;
    retry.set(Math.min(RETRY_MS * 2 ** retries++, MAX_RETRY_MS), () => {
      read();
      if (!retry.isSet()) retries = 0;
    });
  }

  /** Answers whether the accounts are known. */
  function load(): boolean {
    if (book.isLoaded()) return true;
    if (isStopped() || retry.isSet() || !store.isOpen()) return false;
    const index = store.loadIndex();
    if (index.status === 'unavailable') {
      readLater(load);
      return false;
    }
    if (index.status === 'unreadable') log.warn('indeks akun HV Chat dibangun ulang dari catatan slot');
    const noted = book.index;
    book.load(index.status === 'ok' ? index.value : { v: 1, slots: [], primaryBeta: null, cascade: null });
    const before = JSON.stringify(book.index);
    primarySlots.merge(noted);
    if (JSON.stringify(book.index) !== before || index.status === 'unreadable') book.save();
    onLoaded();
    return true;
  }

  return Object.freeze({ load, readLater, isWaiting: retry.isSet, stop: retry.cancel });
}
