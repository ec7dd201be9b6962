// Which process of the system draws which frame. The protocol has no command for it, but the first event of a trace
// lists all frames with their processes; so a trace is started and ended at once, a while after pages have changed.
import type { ProtocolTarget } from './protocol';

type TraceEvent = { name: string; args?: { data?: { frames?: Array<{ frame: string; processId?: number }> } } };
export type ProcessIds = ReturnType<typeof createProcessIds>;

const SETTLE_MS = 400; // pages often go to their last address over several others
const TRIES = 5;
const LIMIT_MS = 5_000;
const CATEGORY = 'disabled-by-default-devtools.timeline';

export function createProcessIds({ shell }: { shell: () => ProtocolTarget | null }) {
  const processes = new Map<string, number>();
  const changed = new Map<string, number>(); // frames that the next traces must show, and how many may still be made
  let timer: NodeJS.Timeout | undefined;
  let reading: Promise<void> | null = null;

  async function trace(target: ProtocolTarget) {
    const complete = new Promise<void>((resolve) => {
      const undo = [
        target.on('Tracing.dataCollected', ({ value }: { value: TraceEvent[] }) => {
          for (const { name, args } of value) {
            if (name !== 'TracingStartedInBrowser') continue;
            for (const { frame, processId } of args?.data?.frames ?? []) if (processId) note(frame, processId);
          }
        }),
        target.on('Tracing.tracingComplete', () => {
          for (const end of undo) end();
          resolve();
        }),
        target.onGone(resolve),
      ];
    });
    const traceConfig = { includedCategories: [CATEGORY] };
    await target.send('Tracing.start', { transferMode: 'ReportEvents', traceConfig });
    await target.send('Tracing.end');
    await Promise.race([complete, new Promise((resolve) => setTimeout(resolve, LIMIT_MS).unref())]);
  }

  function note(frameId: string, processId: number) {
    processes.set(frameId, processId);
    changed.delete(frameId);
  }

  function read(): Promise<void> {
    const target = shell();
    if (!target || target.isGone) return Promise.resolve();
    reading ??= trace(target).finally(() => {
      reading = null;
    });
    return reading;
  }

  function plan() {
    clearTimeout(timer);
    timer = setTimeout(async () => {
      const isRead = await read().then(
        () => true,
        () => false, // an earlier trace is still being written: the next try is as good
      );
      for (const [frameId, triesLeft] of changed) {
        if (triesLeft === 0) changed.delete(frameId);
        else if (isRead) changed.set(frameId, triesLeft - 1);
      }
      if (changed.size > 0 && shell()?.isGone === false) plan();
    }, SETTLE_MS).unref();
  }

  return Object.freeze({
    /** 0: not known yet. */
    of: (frameId: string) => processes.get(frameId) ?? 0,
    read,
    /** The frame has a new document, and perhaps another process. */
    noteChange(frameId: string) {
      processes.delete(frameId);
      changed.set(frameId, TRIES);
      plan();
    },
    noteGone(frameId: string) {
      processes.delete(frameId);
      changed.delete(frameId);
    },
    stop: () => clearTimeout(timer),
  });
}
