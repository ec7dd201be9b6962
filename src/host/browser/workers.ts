// A page's own workers and worklets. Their requests and their user agent are those of the page, so nothing is set up.
import type { Protocol, ProtocolTarget } from './protocol';

/** Waiting for new frames holds these back as well, whether they are asked for or not. */
export const OWN_WORKER_TYPES: readonly string[] = ['worker', 'worklet'];

export function releaseWorker(protocol: Protocol, parent: ProtocolTarget, sessionId: string, targetId: string) {
  const worker = protocol.adopt(sessionId, targetId, 'worker');
  // Attached, it would keep all that it logs.
  const leave = () => void parent.send('Target.detachFromTarget', { sessionId });
  worker.send('Runtime.runIfWaitingForDebugger').then(leave, leave);
}
