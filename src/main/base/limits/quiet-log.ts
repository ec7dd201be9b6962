// Logs what a page could provoke again and again: one line a minute for each key.
import type { LogDetails, Logger } from '../logging/log';
import { isWithin } from './rate-gate';

type Level = 'debug' | 'info' | 'warn' | 'error';

const WARN_EVERY_MS = 60_000;
const MAX_KEYS = 500;

/** The next line of a key tells how many were left out. */
export type QuietLog = Readonly<{
  debug(key: string, message: string, details?: LogDetails): void;
  info(key: string, message: string, details?: LogDetails): void;
  warn(key: string, message: string, details?: LogDetails): void;
  error(key: string, message: string, details?: LogDetails): void;
}>;

export function createQuietLog(log: Pick<Logger, Level>, now: () => number): QuietLog {
  const written = new Map<string, { at: number; dropped: number }>();

  const writer = (level: Level) => (key: string, message: string, details: LogDetails) => {
    const slot = `${level}:${key}`;
    const last = written.get(slot);
    if (last && isWithin(last.at, WARN_EVERY_MS, now())) {
      last.dropped++;
      return;
    }
    if (!last && written.size >= MAX_KEYS) written.clear();
    written.set(slot, { at: now(), dropped: 0 });
    log[level](message, last?.dropped ? { ...details, dropped: last.dropped } : details);
  };

  return Object.freeze({
    debug: (key, message, details = {}) => writer('debug')(key, message, details),
    info: (key, message, details = {}) => writer('info')(key, message, details),
    warn: (key, message, details = {}) => writer('warn')(key, message, details),
    error: (key, message, details = {}) => writer('error')(key, message, details),
  });
}
