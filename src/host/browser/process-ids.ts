// Which process of the system draws which frame. The protocol has no command for it, but the first event of a trace
// lists all frames with their processes; so a trace is started and ended at once, a while after pages have changed.
import type { ReportError } from '../events';
import type { ProtocolTarget } from './protocol';

type TraceEvent = { name: string; args?: { data?: { frames?: Array<{ frame: string; processId?: number }> } } };
export type ProcessIds = ReturnType<typeof createProcessIds>;

const SETTLE_MS = 400; // pages often go to their last address over several others
const TRIES = 5;
const CATEGORY = 'disabled-by-default-devtools.timeline';

export function createProcessIds({ shell, report }: { shell: () => ProtocolTarget | null; report: ReportError }) {
  const processes = new Map<string, number>();
  const changed = new Set<string>(); // frames that the next trace must show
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
    await complete;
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

  function plan(triesLeft: number) {
    clearTimeout(timer);
    timer = setTimeout(async () => {
      await read().catch((error) => shell()?.isGone === false && report(error));
      if (changed.size > 0 && triesLeft > 0)
        plan(triesLeft - 1); // the browser was not yet through with it
      else changed.clear();
    }, SETTLE_MS).unref();
  }

  return Object.freeze({
    /** 0: not known yet. */
    of: (frameId: string) => processes.get(frameId) ?? 0,
    read,
    /** The frame has a new document, and perhaps another process. */
    noteChange(frameId: string) {
      processes.delete(frameId);
      changed.add(frameId);
      plan(TRIES);
    },
    stop: () => clearTimeout(timer),
  });
}
