// The log on disk. A full file becomes the old one and a new one begins, so a log never takes more than twice its cap.
import { appendFileSync, mkdirSync, renameSync, statSync, writeSync } from 'node:fs';
import { dirname } from 'node:path';
import { LOG_LEVELS, type LogLevel, type LogSink } from './logger';

export const LOG_FILE_NAME = 'main.log';
export const MAX_LOG_BYTES = 5 * 1024 * 1024;

export type LogFileOptions = {
  path: string;
  /** Entries below it are dropped. */
  minimumLevel: LogLevel;
  maxBytes?: number;
  /** Also writes to the terminal that the application was started from. */
  echo?: boolean;
};

const STANDARD_ERROR = 2;

function formatDetails(details: unknown): string {
  try {
    return ` ${JSON.stringify(details)}`;
  } catch {
    return ' (rincian tidak bisa ditulis)';
  }
}

export function createLogFile({ path, minimumLevel, maxBytes = MAX_LOG_BYTES, echo = false }: LogFileOptions): LogSink {
  const oldPath = path.replace(/(\.log)?$/, '.old$1');
  let sizeBytes: number | null = null; // unknown until the first entry

  function makeRoom(): boolean {
    try {
      renameSync(path, oldPath);
      return true;
    } catch {
      return false; // another program holds the old file; a log that is too long beats none
    }
  }

  function append(line: string) {
    if (sizeBytes === null) {
      mkdirSync(dirname(path), { recursive: true });
      sizeBytes = statSync(path, { throwIfNoEntry: false })?.size ?? 0;
    }
    const lineBytes = Buffer.byteLength(line);
    if (sizeBytes > 0 && sizeBytes + lineBytes > maxBytes && makeRoom()) sizeBytes = 0;
    appendFileSync(path, line, { mode: 0o600 });
    sizeBytes += lineBytes;
  }

  function write(level: LogLevel, text: string, details?: unknown) {
    // One entry is one line: a line break in a page's text must not look like an entry of its own.
    const message = text.replace(/[\r\n\u2028\u2029]+/g, ' ');
    const line = `${new Date().toISOString()} ${level} ${message}${details === undefined ? '' : formatDetails(details)}\n`;
    try {
      append(line);
    } catch {
      sizeBytes = null; // a full disk or a vanished folder: nobody is left to tell, so the next entry tries afresh
    }
    if (!echo) return;
    try {
      writeSync(STANDARD_ERROR, line);
    } catch {
      // The terminal is gone.
    }
  }

  const sink = LOG_LEVELS.map((level, rank) => {
    const isWritten = rank >= LOG_LEVELS.indexOf(minimumLevel);
    return [level, isWritten ? (text: string, details?: unknown) => write(level, text, details) : () => {}];
  });
  return Object.freeze(Object.fromEntries(sink));
}
