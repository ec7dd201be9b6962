// Errors that nobody caught. As long as somebody listens, they do not end the process.

import { createEndings } from '../../../shared/base/endings';
import type { Unsubscribe } from '../../../shared/base/event';

const KINDS = ['uncaughtException', 'unhandledRejection'] as const;
export type FaultKind = (typeof KINDS)[number];
export type FaultSource = {
  on(kind: FaultKind, listener: (error: unknown) => void): unknown;
  removeListener(kind: FaultKind, listener: (error: unknown) => void): unknown;
};

export function followFaults(source: FaultSource, onFault: (error: unknown, kind: FaultKind) => void): Unsubscribe {
  const ends = createEndings(
    KINDS.map((kind) => {
      const listener = (error: unknown) => onFault(error, kind);
      source.on(kind, listener);
      return () => void source.removeListener(kind, listener);
    }),
  );
  return ends.endAll;
}
