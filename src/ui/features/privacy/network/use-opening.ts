// For a dialog that is open while it is given something: what it still shows while it fades out, and a key that
// starts it afresh each time that it opens.
import { useState } from 'react';

export function useOpening<Subject>(given: Subject | null): { shown: Subject | null; key: number } {
  const [last, setLast] = useState({ given, shown: given, key: 0 });
  if (given === last.given) return last;
  const next = given === null ? { ...last, given } : { given, shown: given, key: last.key + 1 };
  setLast(next);
  return next;
}
