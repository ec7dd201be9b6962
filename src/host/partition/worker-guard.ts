// Keeps the service workers and shared workers of public sites from the private ones that a window visits. Their sockets
// cannot be held back and judged like those of pages, nor can a shared worker's requests: the browser makes its way to the
// network before it shows it. So each worker is told itself what to refuse, before its own code runs. What it began
// earlier may still wait in the browser, and must have ended before the way opens.
import { setTimeout as pause } from 'node:timers/promises';
import type { Target } from '../browser/target';
import { waitAtMost } from '../wait-at-most';
import type { LocalNetworkGuard } from './local-network';

export type GuardedWorker = { address: string; isShared: boolean; close: () => void };
type Guarded = GuardedWorker & { refuser: Promise<string | undefined> };

/** A worker that has not complied for so long is ended: it could go on asking. */
const DEAF_MS = 10_000;
const ENDED_MS = DEAF_MS + 3_000;
const LOOK_MS = 10;

/**
 * Takes the worker's address and the hosts to refuse; its value takes other hosts later. The browser may hold a new
 * socket back for seconds, until the way is open: so those that were made earlier end then, too. The worker may change
 * every built-in, so what is used then was taken at the start. The router lets no site go to 0.0.0.0.
 */
const REFUSER = `((base, closed) => {
  'use strict';
  const { apply, construct, getOwnPropertyDescriptor } = Reflect;
  const Address = URL;
  const hostGetter = getOwnPropertyDescriptor(URL.prototype, 'host').get;
  const Reference = WeakRef;
  const { deref } = WeakRef.prototype;
  const { add, delete: remove, forEach } = Set.prototype;
  const made = new Set();
  function hostOf(address) {
    try {
      return apply(hostGetter, new Address(address, base), []);
    } catch {} // the browser says what is wrong with it
  }
  function isClosed(host) {
    for (let at = 0; at < closed.length; at++) if (closed[at] === host) return true;
    return false;
  }
  function eachMade(act) {
    apply(forEach, made, [(entry) => {
      const socket = apply(deref, entry.reference, []);
      if (socket) act(socket, entry);
      else apply(remove, made, [entry]);
    }]);
  }
  for (const name of ['WebSocket', 'WebSocketStream']) {
    const native = self[name];
    if (!native) continue;
    const { close } = native.prototype;
    self[name] = native.prototype.constructor = new Proxy(native, {
      __proto__: null,
      construct(_, words, newTarget) {
        if (words.length > 0) words[0] = \`\${words[0]}\`;
        const host = hostOf(words[0]);
        if (isClosed(host)) words[0] = 'wss://0.0.0.0/';
        const socket = construct(native, words, newTarget);
        eachMade(() => {}); // forgets those that are gone
        apply(add, made, [{ host, close, reference: new Reference(socket) }]);
        return socket;
      },
    });
  }
  return (hosts) => {
    closed = hosts;
    eachMade((socket, { host, close }) => {
      if (isClosed(host)) apply(close, socket, []);
    });
  };
})`;

export function createWorkerGuard(guard: Pick<LocalNetworkGuard, 'closedToWorker'>) {
  const workers = new Map<Target, Guarded>();
  /** The addresses that each shared worker has asked for and not yet read. */
  const underWay = new Map<Target, Map<string, string>>();
  const hostsOf = (origins: string[]) => origins.map((origin) => new URL(origin).host);

  function followRequests(worker: Target) {
    const addresses = new Map<string, string>();
    const end = ({ requestId }: { requestId: string }) => void addresses.delete(requestId);
    worker.on('Network.requestWillBeSent', ({ requestId, request }) => addresses.set(requestId, request.url));
    worker.on('Network.loadingFinished', end);
    worker.on('Network.loadingFailed', end);
    worker.send('Network.enable', { maxTotalBufferSize: 0, maxResourceBufferSize: 0 });
    underWay.set(worker, addresses);
  }

  const refuseRequests = (worker: Target, origins: string[]) =>
    worker.send('Network.setBlockedURLs', { urls: origins.map((origin) => `${origin}/*`) });

  async function endRequests(worker: Target, origins: string[]) {
    await refuseRequests(worker, origins);
    const isClosed = (address: string) => origins.some((origin) => address.startsWith(`${origin}/`));
    while ([...(underWay.get(worker)?.values() ?? [])].some(isClosed)) await pause(LOOK_MS, undefined, { ref: false });
  }

  async function endSockets(worker: Target, origins: string[], refuser: Guarded['refuser']) {
    await worker.send('Runtime.callFunctionOn', {
      objectId: await refuser,
      functionDeclaration: 'function (hosts) { this(hosts); }',
      arguments: [{ value: hostsOf(origins) }],
    });
  }

  async function update(worker: Target, guarded: Guarded) {
    const { address, isShared, refuser, close } = guarded;
    const origins = guard.closedToWorker(address);
    const timer = setTimeout(() => {
      if (workers.get(worker) !== guarded) return; // it has stopped, or begun anew
      worker.send('Runtime.terminateExecution');
      close();
    }, DEAF_MS).unref();
    const steps = [endSockets(worker, origins, refuser), isShared && endRequests(worker, origins)];
    await Promise.all(steps).catch(() => {}); // it has just gone
    clearTimeout(timer);
  }

  return Object.freeze({
    /** At each start of the worker, while it is still held back. */
    begin(worker: Target, about: GuardedWorker) {
      const origins = guard.closedToWorker(about.address);
      if (about.isShared) {
        followRequests(worker);
        refuseRequests(worker, origins);
      }
      const expression = `${REFUSER}(${JSON.stringify(about.address)}, ${JSON.stringify(hostsOf(origins))})`;
      const refuser = worker.send('Runtime.evaluate', { expression }).then(
        ({ result }) => result.objectId,
        () => undefined, // it has just gone
      );
      workers.set(worker, { ...about, refuser });
    },
    end(worker: Target) {
      workers.delete(worker);
      underWay.delete(worker);
    },
    /**
     * A page's own session of its new service worker must hold it as long: that one's word alone can start it. It goes on
     * at the latest when a worker without a partition would.
     */
    async whenBegun({ id }: Target) {
      const last = performance.now() + DEAF_MS;
      const hasBegun = () => [...workers.keys()].some((worker) => worker.id === id);
      while (!hasBegun() && performance.now() < last) await pause(LOOK_MS, undefined, { ref: false });
    },
    /** Settles when all have heard it, and nothing that they began earlier is under way to there. */
    updateAll: () => waitAtMost(ENDED_MS, Promise.all([...workers].map((entry) => update(...entry)))),
  });
}
