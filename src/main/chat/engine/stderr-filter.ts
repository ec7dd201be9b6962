// Lets the engine's own complaints into the log as single class words. Everything else it writes could hold a secret.
import type { Logger } from '../../base/logging/log';

const STDERR_LINE_MAX = 256;
const STDERR_LOG_PER_MINUTE = 20;
const WINDOW_MS = 60_000;
/**
 * "error: auth.token_expired" passes with the class "auth.token_expired". "error: failed" does
 * not, as the name needs at least one dot or underscore.
 */
const LOGGABLE = /^(error|warn|info)[: ]+([a-z][a-z0-9]*(?:[_.][a-z0-9]+)+)$/;
/**
 * Twelve hex digits in a row could be part of an id or a key, so such a name is counted but not
 * logged.
 */
const LOOKS_LIKE_HEX = /[0-9a-f]{12}/;

export function createStderrFilter({ log, now }: { log: Pick<Logger, 'info' | 'warn'>; now: () => number }) {
  const counts = { logged: 0, suppressed: 0, other: 0 };
  let tail = '';
  let isTailDropped = false;
  let windowStart = Number.NEGATIVE_INFINITY;
  let loggedInWindow = 0;

  function takeLine(line: string) {
    const [, level, name = ''] = (line.length <= STDERR_LINE_MAX && LOGGABLE.exec(line.trim())) || [];
    if (!level || LOOKS_LIKE_HEX.test(name)) {
      counts.other++;
      return;
    }
    const at = now();
    // The first line opens a window, since the start is minus infinity. A clock that went back
    // opens a new one too.
    if (at < windowStart || at - windowStart >= WINDOW_MS) {
      windowStart = at;
      loggedInWindow = 0;
    }
    if (loggedInWindow >= STDERR_LOG_PER_MINUTE) {
      counts.suppressed++;
      return;
    }
    loggedInWindow++;
    counts.logged++;
    log[level === 'info' ? 'info' : 'warn']('engine HV Chat', { class: name });
  }

  return Object.freeze({
    push(chunk: Buffer) {
      // latin1 makes one character of each byte, so a chunk may end anywhere without spoiling the
      // text.
      const pieces = chunk.toString('latin1').split('\n');
      const last = pieces.pop()!;
      for (const piece of pieces) {
        if (isTailDropped) counts.other++;
        else takeLine(tail + piece);
        tail = '';
        isTailDropped = false;
      }
      if (!isTailDropped) tail += last;
      // An unfinished line beyond 256 characters is thrown away. The flag stays up until its line
      // feed comes, and the whole line then counts once under `other`.
      if (tail.length > STDERR_LINE_MAX) {
        tail = '';
        isTailDropped = true;
      }
    },
    summary: () => ({ ...counts }),
  });
}
