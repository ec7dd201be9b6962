// Whether the pause after wrong secrets still runs.
import { useEffect, useReducer } from 'react';

/** The core must have seen the end too before the pad takes input again. */
const SLACK_MS = 30;

export const laterRetryAt = (a: string | null, b: string | null) =>
  a === null || (b !== null && Date.parse(b) > Date.parse(a)) ? b : a;

export function useThrottleActive(retryAt: string | null): boolean {
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  const end = Date.parse(retryAt ?? '') + SLACK_MS;
  const isActive = end > Date.now();
  // After every render: a timer may come a moment early.
  useEffect(() => {
    if (!isActive) return;
    const timer = setTimeout(redraw, end - Date.now());
    return () => clearTimeout(timer);
  });
  return isActive;
}
