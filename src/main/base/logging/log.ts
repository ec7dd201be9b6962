// What every module of the core logs through, in Indonesian. The sentences are fixed: docs/why.md.

/** A field named "code" may hold a one-time code, so it is never readable in the log: call yours `errorCode`. */
export type LogDetails = Readonly<Record<string, unknown>> & { readonly code?: never };

export type Logger = {
  debug(message: string, details?: LogDetails): void;
  info(message: string, details?: LogDetails): void;
  warn(message: string, details?: LogDetails): void;
  error(message: string, details?: LogDetails): void;
  /** A logger whose scope is this one's, a colon and the name. */
  child(name: string): Logger;
};
