// Cuts the browser's stream into its messages. Their size is up to the pages: a held request comes with its whole body.
export type PipeReaderDeps = {
  onMessage: (text: string) => void;
  /** Of a message that cannot be held, only its two ends are known. */
  onTooLarge: (ends: { head: string; tail: string }) => void;
  limitBytes?: number;
};

const END = 0; // a null byte closes each message
const LIMIT_BYTES = 256 * 2 ** 20; // half of the longest text that the engine can hold
const TAIL_BYTES = 2 ** 20; // room for an answer's headers
const HEAD_BYTES = 8 * 2 ** 20; // room for the longest address, with its referrer
const HELD_REQUEST = '{"method":"Fetch.requestPaused"';
// No text can hold these, since its quotes are escaped.
const BODY_STARTS = ['},"postData":', '},"hasPostData":'];
const AFTER_BODY = ',"initialPriority":';

export function createPipeReader({ onMessage, onTooLarge, limitBytes = LIMIT_BYTES }: PipeReaderDeps) {
  let head: Buffer | null = null; // set once the middle of the message is being left out
  let parts: Buffer[] = [];
  let size = 0;
  let isRequest = false;

  function keep(part: Buffer) {
    parts.push(part);
    size += part.length;
    if (!head) {
      if (size - part.length < HELD_REQUEST.length) {
        isRequest = Buffer.concat(parts, HELD_REQUEST.length).toString('latin1') === HELD_REQUEST;
      }
      if (size <= (isRequest ? HEAD_BYTES : limitBytes)) return;
      head = Buffer.concat(parts, Math.min(size, HEAD_BYTES));
    }
    while (size - (parts[0]?.length ?? 0) > TAIL_BYTES) size -= parts.shift()?.length ?? 0;
  }

  function finish() {
    const tail = parts.length === 1 ? parts[0]! : Buffer.concat(parts);
    const start = head;
    head = null;
    parts = [];
    size = 0;
    const request = isRequest ? withoutBody(start ?? tail, tail) : null;
    if (request !== null || !start) onMessage(request ?? tail.toString());
    else onTooLarge({ head: start.toString('utf8', 0, 200), tail: tail.subarray(-200).toString() });
  }

  return (chunk: Buffer) => {
    let rest = chunk;
    for (let end = rest.indexOf(END); end >= 0; end = rest.indexOf(END)) {
      keep(rest.subarray(0, end));
      rest = rest.subarray(end + 1);
      finish();
    }
    if (rest.length > 0) keep(rest);
  };
}

/** Nobody here reads a body, and the browser sends its own copy on. Null when there is none. */
function withoutBody(head: Buffer, tail: Buffer): string | null {
  const bodyAt = BODY_STARTS.map((start) => head.indexOf(start)).find((at) => at >= 0);
  const restAt = tail.lastIndexOf(AFTER_BODY);
  return bodyAt === undefined || restAt < 0
    ? null
    : head.toString('utf8', 0, bodyAt + 1) + tail.toString('utf8', restAt);
}
