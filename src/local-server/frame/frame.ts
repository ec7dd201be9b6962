// What every part of the server stands on.
import type { Clock } from './clock';
import type { Database } from './database';

export type Frame = Readonly<{
  database: Database;
  clock: Clock;
  /** For faults of the server itself. What people wrote, and secrets, never go there. */
  onError: (error: unknown) => void;
}>;
