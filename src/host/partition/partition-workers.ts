// Service workers and shared workers. They belong to a partition and not to one of its pages, and may start before any
// page knows of them: so the browser itself holds each back until it has its partition's user agent and request rules.
import { setTimeout as pause } from 'node:timers/promises';
import type { AttachedTarget, Protocol, ProtocolTarget } from '../browser/protocol/protocol';
import { MARKER_COOKIE, type PartitionSetup, type TargetOwner } from '../browser/target';
import type { ReportError } from '../events';

export type PartitionWorkersDeps = {
  protocol: Protocol;
  setupOf: (partition: string) => PartitionSetup;
  hasPages: (partition: string) => boolean;
  /** Of a service worker; runs before its own code. */
  firstScript: () => string;
  report: ReportError;
};

const NOBODY: TargetOwner = { page: null, frame: () => null, mayLoadDocument: () => true };
/** The browser ends an idle service worker after as long, but never one that is attached. */
const IDLE_MS = 30_000;
const PROCESS_TRIES = 1_000;
const PROCESS_PAUSE_MS = 10;

export async function watchPartitionWorkers({
  protocol,
  setupOf,
  hasPages,
  firstScript,
  report,
}: PartitionWorkersDeps) {
  const { root } = protocol;

  function take({ sessionId, targetId, type, url }: AttachedTarget) {
    const worker = protocol.adopt(sessionId, targetId, 'worker');
    let partition: string | null = null;
    let idleTimer: NodeJS.Timeout | undefined;

    async function prepare() {
      if (partition === null) {
        partition = url.startsWith('chrome-extension:') ? null : await readPartition(worker);
        if (partition === null) return;
        await setupOf(partition).prepare(worker, NOBODY); // this lasts over its stops
      }
      setupOf(partition).workerGuard.begin(worker, { address: url, isShared: type === 'shared_worker', close });
      if (type === 'service_worker') {
        worker.send('Runtime.evaluate', { expression: firstScript() }).catch(() => {}); // it has just gone
      }
    }
    const close = () => void root.send('Target.closeTarget', { targetId });
    function noteStop() {
      clearInterval(idleTimer);
      if (partition !== null) setupOf(partition).workerGuard.end(worker);
    }
    function stopWhenAlone() {
      if (partition === null || !hasPages(partition)) close();
    }
    function begin() {
      clearInterval(idleTimer);
      if (type === 'service_worker') idleTimer = setInterval(stopWhenAlone, IDLE_MS).unref();
      prepare()
        .catch((error) => worker.isGone || report(error))
        .finally(() => void worker.send('Runtime.runIfWaitingForDebugger'));
    }

    // These two are the browser's words for every stop and every new start.
    worker.on('Inspector.targetCrashed', noteStop);
    worker.on('Inspector.targetReloadedAfterCrash', begin);
    worker.onGone(noteStop);
    begin();
  }

  const types = ['service_worker', 'shared_worker'];
  protocol.onAttached(root, (attached) => types.includes(attached.type) && take(attached));
  // `Target.setAutoAttach` would do the same, but with it every page that opens a popup stands still for ever.
  const { targetInfo } = await root.send('Target.getTargetInfo', {});
  await root.send('Target.autoAttachRelated', {
    targetId: targetInfo.targetId,
    waitForDebuggerOnStart: true,
    filter: types.map((type) => ({ type })),
  });
}

/** Null for the browser's own workers, and for one that gets no process. */
async function readPartition(worker: ProtocolTarget): Promise<string | null> {
  for (let tries = 0; tries < PROCESS_TRIES && !worker.isGone; tries++) {
    // It fails until the worker has its process, and nothing tells when that is.
    const answer = await worker.send('Network.getAllCookies').catch(() => null);
    if (answer) {
      const marker = answer.cookies.find(({ domain }) => domain === MARKER_COOKIE.domain);
      return marker ? decodeURIComponent(marker.value) : null;
    }
    await pause(PROCESS_PAUSE_MS, undefined, { ref: false });
  }
  return null;
}
