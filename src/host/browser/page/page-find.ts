// Find in page, over all frames of a page: the text of a mail is often in one of its own. In each frame runs
// in-page/find.entry.ts.
import type { FindOptions, FindResult } from '../../api';
import type { ReportError } from '../../events';
import type { FoundInFrame } from '../../in-page/find.entry';
import { waitAtMost } from '../../wait-at-most';
import { createSerialQueue } from '../protocol/serial-queue';
import type { PageFrames } from './page-frames';

export type PageFindDeps = {
  frames: PageFrames;
  script: () => string;
  onResult: (result: FindResult) => void;
  /** It is selected, so that the person can copy it. */
  onMatchKept: () => void;
  report: ReportError;
};
type StopAction = 'clearSelection' | 'keepSelection' | 'activateSelection';

const WORLD = 'find';
/** A frame that hangs holds up no search in the others. */
const FRAME_LIMIT_MS = 3_000;
const NOTHING: FoundInFrame = { matches: 0, active: -1, firstVisible: 0 };

export function createPageFind({ frames, script, onResult, onMatchKept, report }: PageFindDeps) {
  const queue = createSerialQueue(report);
  let lastId = 0;
  let hasMatch = false;

  async function run(frameId: string, call: string): Promise<unknown> {
    let answer: unknown = null;
    const take = (value: unknown) => {
      answer = value;
    };
    const code = `(globalThis.hostFind ??= (() => { ${script()}; return __script })()).${call}`;
    await waitAtMost(
      FRAME_LIMIT_MS,
      frames.evaluate(frameId, code, WORLD).then(take, () => {}), // the document has just gone
    );
    return answer;
  }

  async function find(requestId: number, text: string, { isForward, isNew, matchCase }: FindOptions) {
    const { mainFrame } = frames;
    if (!mainFrame) return;
    const ids = [mainFrame, ...mainFrame.framesBelow].map(({ nodeId }) => nodeId);
    const call = `search(${JSON.stringify(text)},${matchCase},${isNew})`;
    const found = await Promise.all(ids.map(async (id) => ((await run(id, call)) ?? NOTHING) as FoundInFrame));
    const places = found.flatMap(({ matches }, frame) =>
      Array.from({ length: matches }, (_, index) => ({ frame, index })),
    );
    const next = resolveNext(found, isForward);
    const chosen = places[next];
    hasMatch = chosen !== undefined;
    await Promise.all(ids.map((id, frame) => run(id, `activate(${chosen?.frame === frame ? chosen.index : -1})`)));
    onResult({ requestId, matches: places.length, activeMatchOrdinal: next + 1, isFinal: true });
  }

  return Object.freeze({
    find(text: string, options: FindOptions): number {
      const requestId = ++lastId;
      queue.push(() => find(requestId, text, options));
      return requestId;
    },
    stop(action: StopAction) {
      if (hasMatch && action !== 'clearSelection') onMatchKept();
      hasMatch = false;
      const code = `globalThis.hostFind?.stop(${JSON.stringify(action)})`;
      queue.push(() => {
        for (const id of frames.listIds()) frames.evaluate(id, code, WORLD).catch(() => {}); // it has just gone
      });
    },
  });
}

/** The number of the match to show, counted over all frames from 0; -1 when there is none. */
export function resolveNext(found: readonly FoundInFrame[], isForward: boolean): number {
  const total = found.reduce((sum, { matches }) => sum + matches, 0);
  if (total === 0) return -1;
  const before = (frame: number) => found.slice(0, frame).reduce((sum, { matches }) => sum + matches, 0);
  const last = found.findIndex(({ active }) => active >= 0);
  if (last >= 0) return (before(last) + found[last]!.active + (isForward ? 1 : -1) + total) % total;
  const first = found.findIndex(({ matches }) => matches > 0);
  return before(first) + found[first]!.firstVisible;
}
