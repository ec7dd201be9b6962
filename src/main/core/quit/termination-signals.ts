// The system asks this process to end. A second signal of the same kind ends it at once.

import { createEndings } from '../../../shared/base/endings';
import type { Unsubscribe } from '../../../shared/base/event';
import type { Logger } from '../../base/logging/log';

const SIGNALS = ['SIGTERM', 'SIGHUP', 'SIGINT'] as const;

export type SignalSource = {
  once(signal: string, listener: () => void): unknown;
  removeListener(signal: string, listener: () => void): unknown;
};

export function followTerminationSignals(source: SignalSource, log: Logger, onSignal: () => void): Unsubscribe {
  const ends = createEndings(
    SIGNALS.map((signal) => {
      const listener = () => {
        log.info('sinyal keluar dari OS', { signal });
        onSignal();
      };
      source.once(signal, listener);
      return () => void source.removeListener(signal, listener);
    }),
  );
  return ends.endAll;
}
