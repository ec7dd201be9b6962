// What the writes of one pass share.
import { isLive, recordOf, type SyncDoc } from '../document/sync-doc';
import type { EngineContext } from '../engine/engine-context';
import type { Expectation } from './expectation';

/** Summed over all passes of a round. */
export type RoundCounts = { applied: number; failed: number; routingKept: number };

export type Pass = EngineContext & {
  /** The merged one. */
  readonly doc: SyncDoc;
  readonly expected: Expectation;
  readonly counts: RoundCounts;
  /** The pass has left something that one more merge will settle. */
  remerge: boolean;
};

/** "pending": the group has this profile, and this computer does not have it yet. */
export function profileRefState({ translator, doc }: Pass, key: unknown): 'live' | 'pending' | 'dead' {
  if (typeof key !== 'string' || translator.keyToLocal('networkProfiles', key) !== null) return 'live';
  return isLive(recordOf(doc, 'networkProfiles', key)) ? 'pending' : 'dead';
}
