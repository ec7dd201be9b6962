// The owner's PIN and its wrong guesses, in liveview.json. Every change is written at once, so no crash forgets one.
import * as v from 'valibot';
import { listOf, wholeNumber } from '../../../../shared/base/schema-rules';
import { LIVE_VIEW_LIMITS } from '../../../../shared/sharing/live-view-limits';
import type { Logger } from '../../../base/logging/log';
import { JsonStore, type PersistentFailure } from '../../../base/storage/json-store';
import type { PinCounters } from './pin-failures';
import { hashPin, PinRecordSchema, type PinScryptParams, verifyPinRecord } from './pin-record';

const time = wholeNumber(0, Number.MAX_SAFE_INTEGER);
const PinFileSchema = v.object({
  v: v.literal(1),
  pin: v.nullable(PinRecordSchema),
  failures: listOf(time, 0, LIVE_VIEW_LIMITS.pinAbuseFailures),
  lockedUntil: v.nullable(time),
  disabledReason: v.nullable(v.literal('pin_abuse')),
});
const noPin = (): v.InferOutput<typeof PinFileSchema> => ({
  v: 1,
  pin: null,
  failures: [],
  lockedUntil: null,
  disabledReason: null,
});

export type PinStoreDeps = {
  path: string;
  now: () => number;
  log: Logger;
  scryptParams?: PinScryptParams;
  onPersistentFailure?: (failure: PersistentFailure) => void;
};
export type LiveViewPinStore = ReturnType<typeof createPinStore>;

export function createPinStore({ path, now, log, scryptParams, onPersistentFailure }: PinStoreDeps) {
  const file = new JsonStore({
    path,
    schema: PinFileSchema,
    defaults: noPin,
    debounceMs: 0,
    onError: (err, context) => log.warn('liveview.json bermasalah', { context, err }),
    onPersistentFailure,
  });

  return Object.freeze({
    pinSet: () => file.get().pin !== null,
    problem: () => file.loadProblem(),
    counters: (): PinCounters => file.get(),
    saveCounters: ({ failures, lockedUntil, disabledReason }: PinCounters) =>
      file.set({ ...file.get(), failures, lockedUntil, disabledReason }),
    /** Forgets all wrong guesses, too. */
    async setPin(pin: string) {
      file.set({ ...noPin(), pin: await hashPin(pin, now, scryptParams) });
    },
    async verify(pin: string) {
      const record = file.get().pin;
      return record !== null && verifyPinRecord(pin, record);
    },
    flush: () => file.flush(),
  });
}
