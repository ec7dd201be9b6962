// An observer of chat lists that reads no page: it notes what it is asked, and sees what a test tells it.
import type {
  InboxGate,
  InboxObservation,
  InboxObserver,
  InboxSink,
} from '../../../../shared/assistant/inbox-observation';
import { attempt } from '../../../../shared/base/attempt';

type Run = {
  readonly account: string;
  readonly sink: InboxSink;
  readonly gate: InboxGate | undefined;
  snapshotRequests: number;
  rechecks: number;
  stopped: boolean;
};

export type ScriptedObserver = ReturnType<typeof createScriptedObserver>;

export function createScriptedObserver() {
  const runs: Run[] = [];
  let unsupported: readonly string[] = [];
  const newestRun = (account: string) => runs.findLast((run) => run.account === account);

  const observer: InboxObserver = {
    supports: (account) => !unsupported.includes(account),
    start(account, sink, options) {
      const run: Run = { account, sink, gate: options?.gate, snapshotRequests: 0, rechecks: 0, stopped: false };
      runs.push(run);
      return {
        requestSnapshot: () => void run.snapshotRequests++,
        recheck: () => void run.rechecks++,
        stop() {
          run.stopped = true;
        },
      };
    },
  };

  const probes = {
    observing: () =>
      runs
        .filter((run) => !run.stopped)
        .map((run) => run.account)
        .sort(),
    starts: (account?: string) => runs.filter((run) => account === undefined || run.account === account).length,
    /** The account's newest. */
    run(account: string) {
      const run = newestRun(account);
      if (!run) return null;
      const { snapshotRequests, rechecks, stopped } = run;
      const gate = attempt(
        () => run.gate?.() ?? null,
        () => 'throws' as const,
      );
      return { snapshotRequests, rechecks, stopped, gate };
    },
    /** False when the account is not being observed. */
    emit(account: string, observation: InboxObservation): boolean {
      const run = newestRun(account);
      if (!run || run.stopped) return false;
      run.sink(observation);
      return true;
    },
    setUnsupported(accounts: readonly string[]) {
      unsupported = [...accounts];
    },
  };

  return Object.freeze({ observer, probes });
}
