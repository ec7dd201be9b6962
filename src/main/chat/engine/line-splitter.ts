// Cuts a stream of bytes into lines. A line that is too long ends it, so a runaway program never fills the memory.
const LINE_FEED = 0x0a;

export type LineSplitterOptions = {
  /** Without the line feed. */
  maxBytes: number;
  onLine: (line: Buffer) => void;
  onOversize: () => void;
};

export function createLineSplitter({ maxBytes, onLine, onOversize }: LineSplitterOptions) {
  let held: Buffer[] = [];
  let heldBytes = 0;
  let isStopped = false;

  function stop() {
    isStopped = true;
    held = [];
    heldBytes = 0;
  }

  function takeLine(end: Buffer): Buffer {
    const line = held.length === 0 ? end : Buffer.concat([...held, end]);
    held = [];
    heldBytes = 0;
    return line;
  }

  return Object.freeze({
    push(chunk: Buffer) {
      let start = 0;
      while (!isStopped && start < chunk.length) {
        const feed = chunk.indexOf(LINE_FEED, start);
        const piece = chunk.subarray(start, feed < 0 ? chunk.length : feed);
        if (heldBytes + piece.length > maxBytes) {
          stop();
          onOversize();
          return;
        }
        if (feed < 0) {
          held.push(piece);
          heldBytes += piece.length;
          return;
        }
        start = feed + 1;
        onLine(takeLine(piece));
      }
    },
    stop,
  });
}
