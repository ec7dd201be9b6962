// Reads server-sent events from text that arrives in pieces.
export type SseEvent = { event: string; data: string };

export class SseTooLarge extends Error {
  override readonly name = 'SseTooLarge';
}

const MAX_EVENT_CHARS = 2 * 1_024 * 1_024;
const FIELDS_CHARS = 4_096;
const EVENT_NAME_CHARS = 64;
/** A CR at the end of the text may be the first half of a CR LF, so it waits. */
const LINE_END = /\r\n|\n|\r(?!$)/g;

export class SseParser {
  readonly #maxEventChars: number;
  #isAtStart = true;
  #buffer = '';
  #event = '';
  #data: string[] = [];
  #dataChars = 0;

  constructor(maxEventChars = MAX_EVENT_CHARS) {
    this.#maxEventChars = maxEventChars;
  }

  /** Answers the events that this piece completes. */
  push(text: string): SseEvent[] {
    this.#buffer += this.#isAtStart ? text.replace(/^\uFEFF/, '') : text;
    // An empty first piece does not count as the start, so a byte order mark after it is still
    // removed.
    this.#isAtStart &&= text === '';
    // Checked before the split, so one huge piece throws even if it holds many small events. The
    // extra characters leave room for field names around data of the full size.
    if (this.#buffer.length > this.#maxEventChars + FIELDS_CHARS) throw new SseTooLarge();

    const events: SseEvent[] = [];
    let start = 0;
    for (const { index, 0: end } of this.#buffer.matchAll(LINE_END)) {
      const event = this.#readLine(this.#buffer.slice(start, index));
      if (event) events.push(event);
      start = index + end.length;
    }
    // The unfinished line waits for the next piece.
    this.#buffer = this.#buffer.slice(start);
    return events;
  }

  #readLine(line: string): SseEvent | null {
    if (line === '') return this.#endEvent();
    const colon = line.indexOf(':');
    if (colon === 0) return null; // a comment
    const field = colon < 0 ? line : line.slice(0, colon);
    // Removes one space at most: `data:  a` gives ` a`.
    const value = colon < 0 ? '' : line.slice(colon + 1).replace(/^ /, '');
    if (field === 'event') this.#event = value.slice(0, EVENT_NAME_CHARS);
    // Other fields, such as `id` and `retry`, have no effect.
    if (field !== 'data') return null;
    this.#data.push(value);
    // The 1 stands for the line end that `join` adds, so endless empty data lines reach the limit
    // too.
    this.#dataChars += value.length + 1;
    if (this.#dataChars > this.#maxEventChars) throw new SseTooLarge();
    return null;
  }

  #endEvent(): SseEvent | null {
    // Without data there is no event, but its name is still reset below.
    const event = this.#data.length > 0 ? { event: this.#event || 'message', data: this.#data.join('\n') } : null;
    this.#event = '';
    this.#data = [];
    this.#dataChars = 0;
    return event;
  }
}
