// Keeps one failing step or listener from stopping the link.
import { attempt } from '../../../shared/base/attempt';
import { errName } from '../../../shared/base/error-name';
import { createEvent, type Listener, type Unsubscribe } from '../../../shared/base/event';
import type { QuietLog } from '../../base/limits/quiet-log';

export type Safe = (what: string, action: () => unknown) => void;

export const createSafe =
  (quiet: QuietLog): Safe =>
  (what, action) =>
    void attempt(action, (err) => quiet.error(what, 'kesalahan tak terduga di klien hub', { what, err }));

/** `onCountChange` is for what the desktop offers the hub only while somebody listens. */
export function createListeners<T = void>(quiet: QuietLog, failure: string, onCountChange = () => {}) {
  const event = createEvent<T>((error) => quiet.warn(failure, failure, { err: errName(error) }));
  const present = new Set<Unsubscribe>();
  return Object.freeze({
    emit: event.emit,
    exist: () => present.size > 0,
    count: () => present.size,
    on(listener: Listener<T>): Unsubscribe {
      const remove = event.on(listener);
      present.add(remove);
      onCountChange();
      return () => {
        remove();
        if (present.delete(remove)) onCountChange();
      };
    },
  });
}
