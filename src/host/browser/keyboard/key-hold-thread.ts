// Runs key-hold.ts in a thread of its own.
import { Worker } from 'node:worker_threads';
import type { ReportError } from '../../events';
import type { X11LinkDeps, XWindow } from '../../x11-link';
import type { ToldKey } from './key-hold';

export type HoldRequest =
  | { type: 'watch'; window: XWindow }
  | { type: 'hold' | 'end'; id: number }
  | { type: 'key'; key: ToldKey }
  | { type: 'click' };
export type KeyHoldThread = ReturnType<typeof createKeyHoldThread>;
/** `environment` names the display. Null: it cannot hold keys. */
export type KeyHoldThreadDeps = { file: string; environment: X11LinkDeps['environment'] | null; report: ReportError };

export function createKeyHoldThread({ file, environment, report }: KeyHoldThreadDeps) {
  let thread: Worker | null = null;
  let lastId = 0;

  const send = (request: HoldRequest) => thread?.postMessage(request);

  return Object.freeze({
    /** From now on the display tells of the window's keys. */
    watch(window: XWindow) {
      if (!environment) return;
      thread ??= new Worker(file, { workerData: { ...environment } }).on('message', report).on('error', report);
      thread.unref();
      send({ type: 'watch', window });
    },
    /** Until the answer is called, but never for long. */
    hold(): () => void {
      const id = ++lastId;
      send({ type: 'hold', id });
      return () => send({ type: 'end', id });
    },
    keyTold: (key: ToldKey) => send({ type: 'key', key }),
    clickTold: () => send({ type: 'click' }),
    /** The display lets everything go that it held for the thread. */
    stop: () => void thread?.terminate(),
  });
}
