// Tells when a service takes longer than usual to load.
import { useEffect, useState } from 'react';
import { useAppStore } from '../../state/store/app-store';

const SLOW_AFTER_MS = 10_000;

/** Starts anew when the service stops loading, when another one is watched, and on `restart`. */
export function useSlowLoad(serviceId: string): { isSlow: boolean; restart: () => void } {
  const isLoading = useAppStore(({ states }) => ['loading', 'idle'].includes(states[serviceId]?.status ?? 'idle'));
  const [attempt, setAttempt] = useState(0);
  const [isSlow, setIsSlow] = useState(false);

  useEffect(() => {
    setIsSlow(false);
    if (!isLoading) return;
    const timer = setTimeout(() => setIsSlow(true), SLOW_AFTER_MS);
    return () => clearTimeout(timer);
  }, [serviceId, isLoading, attempt]);

  return { isSlow, restart: () => setAttempt(attempt + 1) };
}
