// A schema for the records of a state file that checks and freezes each record only once.
//
// A store checks its whole file at every change. With a hundred services, each with its icon, that would take
// far longer than the change itself, so a record that came out of this schema passes as it is.
import * as v from 'valibot';
import { deepFreeze } from '../../../shared/base/deep-freeze';

/** An optional field without a value would make equal records differ. */
const dropAbsentFields = <T extends object>(record: T) =>
  Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined)) as T;

export function frozenRecords<T extends object>(schema: v.GenericSchema<unknown, T>): v.GenericSchema<unknown, T> {
  const checked = new WeakSet<object>();
  const asItIs = v.custom<T>(() => true);
  const checkAndFreeze = v.pipe(
    schema,
    v.transform((record) => {
      const frozen = deepFreeze(dropAbsentFields(record));
      checked.add(frozen);
      return frozen;
    }),
  );
  return v.lazy((raw) => (typeof raw === 'object' && raw !== null && checked.has(raw) ? asItIs : checkAndFreeze));
}
