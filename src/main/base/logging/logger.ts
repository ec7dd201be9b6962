// Makes the loggers of the core: each names its module in front of the message and keeps secrets out of both the
// message and the details.
import type { LogDetails, Logger } from './log';
import { redact } from './redact';

export { redact };

export const LOG_LEVELS = ['debug', 'info', 'warn', 'error'] as const;
export type LogLevel = (typeof LOG_LEVELS)[number];

/** Where the entries end up. */
export type LogSink = Readonly<Record<LogLevel, (text: string, details?: unknown) => void>>;

export function createLogger(sink: LogSink, scope = 'app'): Logger {
  const entry = (level: LogLevel) => (message: string, details?: LogDetails) => {
    const text = `[${scope}] ${redact(message)}`;
    if (details === undefined) sink[level](text);
    else sink[level](text, redact(details));
  };
  return Object.freeze({
    debug: entry('debug'),
    info: entry('info'),
    warn: entry('warn'),
    error: entry('error'),
    child: (name: string) => createLogger(sink, `${scope}:${name}`),
  });
}

const ignore = () => {};

export const nullLogger: Logger = Object.freeze({
  debug: ignore,
  info: ignore,
  warn: ignore,
  error: ignore,
  child: () => nullLogger,
});
