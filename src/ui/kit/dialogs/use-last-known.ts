// Remembers the last value that was there: a dialog still shows it while it fades out.
import { useState } from 'react';

export function useLastKnown<Value>(value: Value | undefined): Value | undefined {
  const [last, setLast] = useState(value);
  if (value !== undefined && value !== last) setLast(value);
  return value ?? last;
}
