// The browser's page behind one of ours: there is none yet, it is being set up, or it is ready. Commands wait until it
// can take them, in the order of the calls.
import type { ProtocolTarget } from '../protocol/protocol';

type Job = { run: (target: ProtocolTarget) => void; fail: (error: Error) => void };
type State = { step: 'none' | 'gone' } | { step: 'preparing' | 'ready'; target: ProtocolTarget };
export type MainTarget = ReturnType<typeof createMainTarget>;

export const gone = () => new Error('the page is gone');

export function createMainTarget() {
  const waiting: Job[] = [];
  let state: State = { step: 'none' };

  const change = (next: State) => {
    if (state.step !== 'gone') state = next;
  };

  return Object.freeze({
    get target() {
      return 'target' in state ? state.target : null;
    },
    get isReady() {
      return state.step === 'ready';
    },
    /** For good. */
    get isGone() {
      return state.step === 'gone';
    },
    whenReady(run: Job['run'], fail: Job['fail'] = () => {}) {
      if (state.step === 'gone') fail(gone());
      else if (state.step === 'ready') run(state.target);
      else waiting.push({ run, fail });
    },
    notePreparing: (target: ProtocolTarget) => change({ step: 'preparing', target }),
    noteReady(target: ProtocolTarget) {
      const ready: State = { step: 'ready', target };
      change(ready);
      while (state === ready && waiting[0]) waiting.shift()?.run(target); // one of them may need another target
    },
    /** Another one will come. `first` goes before all that waits for it. */
    replace(first?: Job) {
      change({ step: 'none' });
      if (first) waiting.unshift(first);
    },
    end() {
      change({ step: 'gone' });
      for (const { fail } of waiting.splice(0)) fail(gone());
    },
  });
}
