// The core's own control session of a page. It is another one than the host's: neither disturbs the other.
import type { Debugger } from '../../api';
import { createEventSource, type ReportError } from '../../events';
import type { Protocol, ProtocolTarget } from '../protocol/protocol';

export type PageDebuggerDeps = {
  protocol: () => Protocol;
  /** Waits until the page is there. */
  target: () => Promise<{ id: string }>;
  /** A page follows whichever session spoke last, so the host must say again what it wants. */
  onColourSchemeSet: () => void;
  report: ReportError;
};

export function createPageDebugger({ protocol, target: pageTarget, onColourSchemeSet, report }: PageDebuggerDeps) {
  const detached = createEventSource<{ reason: string }>(report);
  const messages = createEventSource<{ method: string; parameters: unknown; childSession?: string }>(report);
  const children = new Map<string, ProtocolTarget>();
  let session: ProtocolTarget | null = null;
  let colourScheme: string | null = null;

  function end(reason: string) {
    if (!session) return;
    session = null;
    children.clear();
    detached.emit({ reason });
    setColourScheme(null);
  }

  function setColourScheme(next: string | null) {
    colourScheme = next;
    onColourSchemeSet();
  }

  function pass(target: ProtocolTarget, childSession?: string) {
    // Frames of other sites attach as children, and wait until the core has set them up.
    protocol().onAttached(target, ({ sessionId, targetId: id }) => {
      const child = protocol().adopt(sessionId, id, 'frame');
      children.set(sessionId, child);
      child.onGone(() => children.delete(sessionId));
      pass(child, sessionId);
    });
    target.onEvent((method, parameters) => messages.emit({ method, parameters, childSession }));
  }

  const connection: Debugger = Object.freeze({
    async attach() {
      if (session) throw new Error('the debugger is attached already');
      const { id } = await pageTarget();
      const made = await protocol().attach(id, 'page');
      session = made;
      pass(made);
      made.onGone(() => session === made && end('target closed'));
    },
    detach() {
      const old = session;
      if (!old) return;
      protocol().detach(old);
      end('detached');
    },
    get isAttached() {
      return session !== null;
    },
    onDetached: detached.listen,
    async send(method: string, parameters: object = {}, childSession?: string) {
      const target = childSession === undefined ? session : children.get(childSession);
      if (!target) throw new Error('the debugger is not attached');
      const answer = await target.sendUnchecked(method, parameters);
      if (method === 'Emulation.setEmulatedMedia' && session) setColourScheme(colourSchemeIn(parameters));
      return answer;
    },
    onMessage: messages.listen,
  });
  return {
    connection,
    end,
    /** What the core wants the page to see; null when it does not mind. */
    colourScheme: () => colourScheme,
  };
}

function colourSchemeIn({ features = [] }: { features?: ReadonlyArray<{ name: string; value: string }> }) {
  return features.find(({ name }) => name === 'prefers-color-scheme')?.value ?? null;
}
