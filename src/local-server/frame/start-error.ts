// Why the server cannot start, in words for the person at the terminal.
export class StartError extends Error {
  override name = 'StartError';
}

/** What the server knows can no longer be read. Only its owner can decide what takes its place. */
export class DamagedError extends StartError {}
