// Why the server cannot start, in words for the person at the terminal.
export class StartError extends Error {
  override name = 'StartError';
}

/** What the server knows can no longer be read. Only its owner can decide what takes its place. */
export class DamagedError extends StartError {}

/** The statuses with which the server's program ends when starting it again would not help. */
export const CANNOT_START = 2;
export const IS_DAMAGED = 3;
