// A click on a notification asks the page to open a conversation, as soon as the page can show it.
import { attempt } from '../../../../shared/base/attempt';
import { errName } from '../../../../shared/base/error-name';
import { createEvent } from '../../../../shared/base/event';
import { isWithin } from '../../../base/limits/rate-gate';
import type { Logger } from '../../../base/logging/log';

const OPEN_DEDUPE_MS = 2_000;

export type OpenRequests = ReturnType<typeof createOpenRequests>;
export type OpenRequestsDeps = {
  showWindow: () => void;
  /** The page has read the chat's state, and nothing covers it. */
  canShow: () => boolean;
  now: () => number;
  log: Logger;
};

export function createOpenRequests({ showWindow, canShow, now, log }: OpenRequestsDeps) {
  const requested = createEvent<{ conversationId: string }>((error) =>
    log.warn('pendengar buka HV Chat melempar error', { err: errName(error) }),
  );
  let pending: string | null = null;
  let last: { id: string; at: number } | null = null;

  function take() {
    const id = pending;
    pending = null;
    return id;
  }
  function deliver() {
    if (pending !== null && canShow()) requested.emit({ conversationId: take()! });
  }

  return Object.freeze({
    open(id: string) {
      attempt(showWindow, (error) =>
        log.warn('jendela gagal ditampilkan dari notifikasi HV Chat', { err: errName(error) }),
      );
      if (last?.id === id && isWithin(last.at, OPEN_DEDUPE_MS, now())) return; // a double click
      last = { id, at: now() };
      pending = id;
      deliver();
    },
    deliver,
    pending: () => pending,
    /** The page learns of it in its own way. */
    take,
    onRequest: requested.on,
    dropListeners: requested.clear,
  });
}
