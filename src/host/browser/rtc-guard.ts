// Keeps a page's calls from going round the router. The browser has no such rule for a single page, so a script in each
// of its frames sees to it: in-page/rtc-guard.entry.ts.
//
// The gaps are the documents that the browser lets run before it hears our commands: a popup's first one (and a frame
// that is still loading in an empty popup), and a frame inside another site's frame that is sent to `about:blank`.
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
