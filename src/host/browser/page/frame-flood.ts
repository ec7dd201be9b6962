// Notices a page that adds frames faster than the browser can make them. Each costs the browser's main thread some
// 20 ms, and all pages, windows and commands wait in the same queue: so one page would hold up all the others.
import type { ProtocolTarget } from '../protocol/protocol';

export type FrameFloodDeps = {
  /** Any question that the browser answers in its turn, after what is in its queue already. */
  askBrowser: () => Promise<unknown>;
  onFlood: (target: ProtocolTarget) => void;
};

/** Sites with many advertisements add 100 at once, and those may hold frames of their own. */
const MAX_FRAMES = 250;
/** With that many new frames an ordinary page delays the browser by less than half of this. */
const MAX_DELAY_MS = 1_000;

export function createFrameFlood({ askBrowser, onFlood }: FrameFloodDeps) {
  const waiting: number[] = []; // one question for each new frame: when it was asked
  let frames = 0; // since the browser had last caught up
  let isTold = false;

  function noteAnswer() {
    waiting.shift();
    if (waiting.length > 0) return;
    frames = 0;
    isTold = false;
  }

  return Object.freeze({
    follow(target: ProtocolTarget) {
      target.on('Page.frameAttached', () => {
        const now = performance.now();
        waiting.push(now);
        frames++;
        askBrowser().then(noteAnswer, noteAnswer);
        if (isTold || frames < MAX_FRAMES || now - waiting[0]! < MAX_DELAY_MS) return;
        isTold = true;
        onFlood(target);
      });
    },
  });
}
