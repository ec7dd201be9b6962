// Which process of the system draws a page, or a cross-site frame in it. The protocol has no command for it, but a page
// counts its requests as "<process>.<number>". So it makes one that leads nowhere, a while after a new document.
import type { ProtocolTarget } from '../protocol/protocol';

export type ProcessIds = ReturnType<typeof createProcessIds>;

const SETTLE_MS = 400; // pages often go to their last address over several others
// The site's own policy neither blocks nor reports addresses of extensions, and the page sees nothing of the request.
const REQUEST = 'void (new Image().src = "chrome-extension://invalid/")';

export function createProcessIds() {
  const processes = new WeakMap<ProtocolTarget, number>();
  // Each with what ends it. Weak, since a frame may end at any time, and nobody tells of that here.
  const questions = new WeakMap<ProtocolTarget, () => void>();

  function ask(target: ProtocolTarget, makeRequest: (code: string) => Promise<unknown>) {
    const undo = target.on('Network.requestWillBeSent', ({ requestId }) => {
      const processId = Number(requestId.match(/^(\d+)\.\d+$/)?.[1]);
      if (!processId) return; // documents are counted in another way
      processes.set(target, processId);
      forget(target);
    });
    questions.set(target, () => {
      undo();
      target.send('Network.disable');
    });
    target.send('Network.enable', { maxTotalBufferSize: 0, maxResourceBufferSize: 0 });
    makeRequest(REQUEST).catch(() => {}); // the document has gone, and the next one is asked
  }

  function forget(target: ProtocolTarget) {
    questions.get(target)?.();
    questions.delete(target);
  }

  return Object.freeze({
    /** 0: not known yet. */
    of: (target: ProtocolTarget) => processes.get(target) ?? 0,
    /** The target has a new document, and perhaps another process. `makeRequest` runs code in it, unseen by the site. */
    noteChange(target: ProtocolTarget, makeRequest: (code: string) => Promise<unknown>) {
      processes.delete(target);
      forget(target);
      const timer = setTimeout(() => target.isGone || ask(target, makeRequest), SETTLE_MS).unref();
      questions.set(target, () => clearTimeout(timer));
    },
    noteGone: forget,
    /** The process, with all that it draws. */
    async end(target: ProtocolTarget) {
      const processId = processes.get(target) ?? 0;
      if (processId > 0) process.kill(processId, 'SIGKILL');
      else await target.send('Page.crash');
    },
  });
}
