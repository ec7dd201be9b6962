// Keeps the shared workers of public sites from private ones. The browser makes their way to the network before it shows
// them, so their requests cannot be held back and judged like those of pages: it must refuse them by itself.
import type { Target } from '../browser/target';
import type { LocalNetworkGuard } from './local-network';

export function createSharedWorkers(guard: Pick<LocalNetworkGuard, 'closedToWorker'>) {
  const workers = new Map<Target, string>();
  const refusing = new Set<Target>();

  function update(worker: Target, address: string) {
    const urls = guard.closedToWorker(address);
    if (urls.length === 0 && !refusing.has(worker)) return; // one that refuses also tells of each request
    refusing.add(worker);
    const ignore = () => {}; // it may just have gone
    worker.send('Network.enable', { maxTotalBufferSize: 0, maxResourceBufferSize: 0 }).catch(ignore);
    worker.send('Network.setBlockedURLs', { urls }).catch(ignore);
  }

  return Object.freeze({
    follow(worker: Target, address: string) {
      workers.set(worker, address);
      worker.onGone(() => {
        workers.delete(worker);
        refusing.delete(worker);
      });
      update(worker, address);
    },
    updateAll() {
      for (const [worker, address] of workers) update(worker, address);
    },
  });
}
