// Runs key-hold.ts in a thread of its own.
import { Worker } from 'node:worker_threads';
import type { HeldKeys } from '../../api';
import type { ReportError } from '../../events';
import { waitAtMost } from '../../wait-at-most';
import type { X11LinkDeps, XWindow } from '../../x11-link';
import type { DragRegions } from '../window/drag-regions';
import type { ToldKey } from './key-hold';

export type HoldRequest =
  | { type: 'watch'; window: XWindow }
  | { type: 'hold' | 'letCommandsPass' | 'letGo'; id: number }
  | { type: 'dragRegions'; regions: DragRegions }
  | { type: 'key'; key: ToldKey }
  | { type: 'click' };
/** A number: that hold is in force. */
export type HoldNews = number | { error: unknown };
export type KeyHoldThread = ReturnType<typeof createKeyHoldThread>;
/** `environment` names the display. Null: it cannot hold keys. */
export type KeyHoldThreadDeps = { file: string; environment: X11LinkDeps['environment'] | null; report: ReportError };

const ANSWER_LIMIT_MS = 250;

export function createKeyHoldThread({ file, environment, report }: KeyHoldThreadDeps) {
  let thread: Worker | null = null;
  let lastId = 0;
  const awaited = new Map<number, () => void>();

  const send = (request: HoldRequest) => thread?.postMessage(request);

  function hear(news: HoldNews) {
    if (typeof news !== 'number') return report(news.error);
    awaited.get(news)?.();
    awaited.delete(news);
  }

  function hold(): HeldKeys {
    const id = ++lastId;
    send({ type: 'hold', id });
    return {
      letCommandsPass: () => send({ type: 'letCommandsPass', id }),
      letGo: () => send({ type: 'letGo', id }),
    };
  }

  return Object.freeze({
    /** From now on the display tells of the window's keys. */
    watch(window: XWindow) {
      if (!environment) return;
      thread ??= new Worker(file, { workerData: { ...environment } }).on('message', hear).on('error', report);
      thread.unref();
      send({ type: 'watch', window });
    },
    /** Until they are let go, but never for long. */
    hold,
    /** The same, and answers once no key can slip through any more. */
    async holdSurely(): Promise<() => void> {
      const { letGo } = hold();
      const id = lastId;
      if (thread) await waitAtMost(ANSWER_LIMIT_MS, new Promise<void>((done) => awaited.set(id, done)));
      return letGo;
    },
    setDragRegions: (regions: DragRegions) => send({ type: 'dragRegions', regions }),
    keyTold: (key: ToldKey) => send({ type: 'key', key }),
    clickTold: () => send({ type: 'click' }),
    /** The display lets everything go that it held for the thread. */
    stop: () => void thread?.terminate(),
  });
}
