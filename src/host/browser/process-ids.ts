// Which process of the system draws which frame. The protocol has no command for it, but the first event of a trace
// lists all frames with their processes; so a trace is started and ended at once, a while after pages have changed.
import type { ReportError } from '../events';
import type { ProtocolTarget } from './protocol';

type TraceEvent = { name: string; args?: { data?: { frames?: Array<{ frame: string; processId?: number }> } } };
export type ProcessIds = ReturnType<typeof createProcessIds>;

const SETTLE_MS = 400; // pages often go to their last address over several others
const CATEGORY = 'disabled-by-default-devtools.timeline';

export function createProcessIds({ shell, report }: { shell: () => ProtocolTarget | null; report: ReportError }) {
  let processes = new Map<string, number>();
  let timer: NodeJS.Timeout | undefined;
  let isTracing = false;

  async function read() {
    const target = shell();
    if (!target || target.isGone || isTracing) return;
    isTracing = true;
    const found = new Map<string, number>();
    const complete = new Promise<void>((resolve) => {
      const undo = [
        target.on('Tracing.dataCollected', ({ value }: { value: TraceEvent[] }) => {
          for (const { name, args } of value) {
            if (name !== 'TracingStartedInBrowser') continue;
            for (const { frame, processId } of args?.data?.frames ?? []) if (processId) found.set(frame, processId);
          }
        }),
        target.on('Tracing.tracingComplete', () => {
          for (const end of undo) end();
          resolve();
        }),
        target.onGone(resolve),
      ];
    });
    try {
      await target.send('Tracing.start', {
        transferMode: 'ReportEvents',
        traceConfig: { includedCategories: [CATEGORY] },
      });
      await target.send('Tracing.end');
      await complete;
      if (found.size > 0) processes = found;
    } finally {
      isTracing = false;
    }
  }

  return Object.freeze({
    /** 0: not known yet. */
    of: (frameId: string) => processes.get(frameId) ?? 0,
    noteChange() {
      clearTimeout(timer);
      timer = setTimeout(
        () => void read().catch((error) => shell()?.isGone === false && report(error)),
        SETTLE_MS,
      ).unref();
    },
    stop: () => clearTimeout(timer),
  });
}
