// What every module of the core logs through.
export type LogDetails = Readonly<Record<string, unknown>>;

export type Logger = {
  debug(message: string, details?: LogDetails): void;
  info(message: string, details?: LogDetails): void;
  warn(message: string, details?: LogDetails): void;
  error(message: string, details?: LogDetails): void;
  /** A logger whose scope is this one's, a colon and the name. */
  child(name: string): Logger;
};
