// Asks the core again and again what everything costs, as long as somebody looks.
import { useEffect, useState } from 'react';
import type { SystemMetrics } from '../../../../shared/app/system-metrics';
import { getBridge } from '../../../state/bridge/bridge';
import { useAppStore } from '../../../state/store/app-store';
import { decideTaskOrder } from './task-order';

const PAUSE_MS = 2_000;

/**
 * `order` is kept beside the figures because the next reading is sorted starting from it. After a
 * failure the old metrics and order stay, and only hasFailed changes.
 */
type Reading = { metrics: SystemMetrics | null; hasFailed: boolean; order: readonly string[] };

export function useSystemMetrics(): Reading {
  const [reading, setReading] = useState<Reading>({ metrics: null, hasFailed: false, order: [] });

  useEffect(() => {
    // clearTimeout cannot recall a request already under way. This flag makes its late answer end
    // without setting state or starting another timer.
    let isWanted = true;
    let timer: ReturnType<typeof setTimeout>;

    async function read() {
      const metrics = await getBridge()
        .invoke('system:metrics')
        .catch(() => null);
      if (!isWanted) return;
      // Read from the store at each round, since the effect runs once and would otherwise keep the
      // first list.
      const ids = useAppStore.getState().services.map(({ id }) => id);
      setReading((last) =>
        metrics
          ? { metrics, hasFailed: false, order: decideTaskOrder(ids, metrics.services, last.order) }
          : { ...last, hasFailed: true },
      );
      timer = setTimeout(read, PAUSE_MS); // a slow answer is waited for
    }
    void read();
    return () => {
      isWanted = false;
      clearTimeout(timer);
    };
  }, []);

  return reading;
}
