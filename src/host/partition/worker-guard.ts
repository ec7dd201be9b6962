// Keeps the service workers and shared workers of public sites from the private ones that a window visits. Their sockets
// cannot be held back and judged like those of pages, nor can a shared worker's requests: the browser makes its way to the
// network before it shows it. So each worker is told itself what to refuse, before its own code runs. Only a service
// worker that a page has just made may, rarely, begin a little earlier.
import type { Target } from '../browser/target';
import { waitAtMost } from '../wait-at-most';
import type { LocalNetworkGuard } from './local-network';

export type GuardedWorker = { address: string; isShared: boolean };
type Guarded = GuardedWorker & { refuser: Promise<string | undefined> };

/** A worker that has not listened for so long is ended: it could go on asking. */
const DEAF_MS = 10_000;
const ENDED_MS = DEAF_MS + 1_000;

/**
 * Takes the worker's address and the hosts to refuse; its value takes other hosts later. The worker may change every
 * built-in, so what is used then was taken at the start. The router lets no site go to 0.0.0.0.
 */
const REFUSER = `((base, closed) => {
  'use strict';
  const { apply, construct, getOwnPropertyDescriptor } = Reflect;
  const Address = URL;
  const hostOf = getOwnPropertyDescriptor(URL.prototype, 'host').get;
  function isClosed(address) {
    try {
      const host = apply(hostOf, new Address(address, base), []);
      for (let at = 0; at < closed.length; at++) if (closed[at] === host) return true;
    } catch {} // the browser says what is wrong with it
    return false;
  }
  for (const name of ['WebSocket', 'WebSocketStream']) {
    const native = self[name];
    if (!native) continue;
    self[name] = native.prototype.constructor = new Proxy(native, {
      __proto__: null,
      construct(_, words, newTarget) {
        if (words.length > 0) words[0] = \`\${words[0]}\`;
        if (isClosed(words[0])) words[0] = 'wss://0.0.0.0/';
        return construct(native, words, newTarget);
      },
    });
  }
  return (hosts) => { closed = hosts; };
})`;

export function createWorkerGuard(guard: Pick<LocalNetworkGuard, 'closedToWorker'>) {
  const workers = new Map<Target, Guarded>();
  const refusing = new Set<Target>();
  const hostsOf = (origins: string[]) => origins.map((origin) => new URL(origin).host);

  function refuseRequests(worker: Target, origins: string[]) {
    if (origins.length === 0 && !refusing.has(worker)) return; // one that refuses also tells of each request
    refusing.add(worker);
    worker.send('Network.enable', { maxTotalBufferSize: 0, maxResourceBufferSize: 0 });
    worker.send('Network.setBlockedURLs', { urls: origins.map((origin) => `${origin}/*`) });
  }

  async function update(worker: Target, guarded: Guarded) {
    const { address, isShared, refuser } = guarded;
    const origins = guard.closedToWorker(address);
    if (isShared) refuseRequests(worker, origins);
    const timer = setTimeout(() => {
      if (workers.get(worker) === guarded) worker.send('Runtime.terminateExecution'); // else it has stopped, or begun anew
    }, DEAF_MS).unref();
    await worker
      .send('Runtime.callFunctionOn', {
        objectId: await refuser,
        functionDeclaration: 'function (hosts) { this(hosts); }',
        arguments: [{ value: hostsOf(origins) }],
      })
      .catch(() => {}); // it has just gone
    clearTimeout(timer);
  }

  return Object.freeze({
    /** At each start of the worker, while it is still held back. */
    begin(worker: Target, { address, isShared }: GuardedWorker) {
      const origins = guard.closedToWorker(address);
      if (isShared) refuseRequests(worker, origins);
      const expression = `${REFUSER}(${JSON.stringify(address)}, ${JSON.stringify(hostsOf(origins))})`;
      const refuser = worker.send('Runtime.evaluate', { expression }).then(
        ({ result }) => result.objectId,
        () => undefined, // it has just gone
      );
      workers.set(worker, { address, isShared, refuser });
    },
    end(worker: Target) {
      workers.delete(worker);
      refusing.delete(worker);
    },
    /** Settles when all have heard it. */
    updateAll: () => waitAtMost(ENDED_MS, Promise.all([...workers].map((entry) => update(...entry)))),
  });
}
