// Keeps a page's calls from going round the router, together with call-rule.ts: a script in each of its frames, which
// works at once, also in a page that is open already. in-page/rtc-guard.entry.ts says how.
import type { ProtocolTarget } from '../protocol/protocol';

export type RtcGuard = ReturnType<typeof createRtcGuard>;
export type RtcGuardDeps = {
  /** The page's own and those of its cross-site frames. */
  targets: Iterable<ProtocolTarget>;
  script: () => string;
  /** That target must not go on. */
  onFailed: (target: ProtocolTarget, error: unknown) => void;
};

export function createRtcGuard({ targets, script, onFailed }: RtcGuardDeps) {
  const installed = new WeakMap<ProtocolTarget, Promise<{ identifier: string }>>();
  let isOn = false;

  function follow(target: ProtocolTarget) {
    if (!isOn) return;
    const source = `(() => {\n${script()}\n;__script.start()})()`;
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
    isOn: () => isOn,
    /** Before the target's documents run. */
    follow,
    /** On: at once, but connections that are open stay as they are. Off: from the next document on. */
    set(on: boolean) {
      if (on === isOn) return;
      isOn = on;
      for (const target of targets) (on ? follow : lift)(target);
    },
  });
}
