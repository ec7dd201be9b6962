// Reads in the browser's own log that its graphics process has ended. Nothing else tells it.
import type { GoneReason } from '../../api';

export type GraphicsEnd = { reason: GoneReason; exitCode: number };

const ENDED = /GPU process (exited unexpectedly|launch failed): \w+=(-?\d+)/;
const CRASH_SIGNALS: ReadonlySet<number> = new Set([4, 5, 6, 7, 8, 10, 11, 31]); // from SIGILL to SIGSYS

export function parseGraphicsEnd(line: string): GraphicsEnd | null {
  const [, how, code] = ENDED.exec(line) ?? [];
  if (how === undefined) return null;
  const exitCode = Number(code);
  return { reason: how === 'launch failed' ? 'launch-failed' : reasonOf(exitCode), exitCode };
}

/** The code is what the system tells a parent: the signal in the lowest seven bits, above them the program's own code. */
function reasonOf(code: number): GoneReason {
  const signal = code & 0x7f;
  if (signal === 0 || process.platform === 'win32') return code === 0 ? 'clean-exit' : 'abnormal-exit';
  return CRASH_SIGNALS.has(signal) ? 'crashed' : 'killed';
}
