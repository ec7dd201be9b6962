// Keeps a page's calls from going round the router. The browser has no such rule for a single page, so a script in each
// of its frames sees to it: in-page/rtc-guard.entry.ts.
//
// A popup hears no command before its first navigation has ended, which leaves two gaps: the first lines of a document
// that it loads may run before the guard, and so may a frame that its opener puts into it and that is still loading.
import { randomBytes } from 'node:crypto';
import type { ProtocolTarget } from './protocol';

export type RtcGuardDeps = {
  /** The page's own and those of its cross-site frames. */
  targets: Iterable<ProtocolTarget>;
  script: () => string;
  runInAllFrames: (code: string) => void;
  /** That target must not go on. */
  onFailed: (target: ProtocolTarget, error: unknown) => void;
};

export function createRtcGuard({ targets, script, runInAllFrames, onFailed }: RtcGuardDeps) {
  const installed = new WeakMap<ProtocolTarget, Promise<{ identifier: string }>>();
  let liftEvent: string | null = null;

  function follow(target: ProtocolTarget) {
    if (liftEvent === null) return;
    const source = `(() => {\n${script()}\n;__script.start('${liftEvent}')})()`;
    const answer = target.send('Page.addScriptToEvaluateOnNewDocument', { source, runImmediately: true });
    installed.set(target, answer);
    answer.catch((error) => target.isGone || onFailed(target, error));
  }

  function lift(target: ProtocolTarget) {
    const remove = (script: { identifier: string }) => target.send('Page.removeScriptToEvaluateOnNewDocument', script);
    installed
      .get(target)
      ?.then(remove)
      .catch(() => {}); // it has gone
  }

  return Object.freeze({
    isOn: () => liftEvent !== null,
    /** Before the target's documents run. */
    follow,
    /** Connections that are open stay as they are. */
    set(isOn: boolean) {
      if (isOn === (liftEvent !== null)) return;
      if (!isOn) runInAllFrames(`void performance.dispatchEvent(new Event('${liftEvent}'))`);
      liftEvent = isOn ? randomBytes(16).toString('hex') : null;
      for (const target of targets) (isOn ? follow : lift)(target);
    },
  });
}
