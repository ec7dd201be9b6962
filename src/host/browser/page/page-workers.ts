// A page's own workers and worklets. Their requests and their user agent are those of the page,
// but not their languages.
import type { resolveIdentity } from '../process/browser-facts';
import type { ProtocolTarget } from '../protocol/protocol';

/** Waiting for new frames holds these back as well, whether they are asked for or not. */
export const OWN_WORKER_TYPES: readonly string[] = ['worker', 'worklet'];

export function releaseWorker(
  worker: ProtocolTarget,
  parent: ProtocolTarget,
  identity: ReturnType<typeof resolveIdentity>,
) {
  if (identity.acceptLanguage !== undefined) {
    worker.send('Network.setUserAgentOverride', identity); // it holds only while the worker is attached
    worker.send('Runtime.runIfWaitingForDebugger');
    return;
  }
  leaveWorker(worker, parent);
}

/** Attached, it would keep all that it logs. */
export function leaveWorker(worker: ProtocolTarget, parent: ProtocolTarget, afterMs = 0) {
  const detach = () => void parent.send('Target.detachFromTarget', { sessionId: worker.sessionId });
  const leave = () => void setTimeout(detach, afterMs).unref();
  worker.send('Runtime.runIfWaitingForDebugger').then(leave, leave);
}
