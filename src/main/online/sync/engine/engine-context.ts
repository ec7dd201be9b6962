// What the steps of a round work with.
import type { Logger } from '../../../base/logging/log';
import type { LocalAdapter } from '../local/local-adapter';
import type { ShadowState } from '../merge/shadow';
import type { Translator } from './translator';

export type EngineContext = {
  readonly adapter: LocalAdapter;
  readonly state: ShadowState;
  readonly translator: Translator;
  readonly log: Logger;
  /** For what would otherwise be said in every round. */
  readonly warnOnce: (key: string, ...warning: Parameters<Logger['warn']>) => void;
  /** The mark of this run. */
  readonly session: string;
  /** The time for an edit that is made now. */
  readonly stamp: () => number;
};
