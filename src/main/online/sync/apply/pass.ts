// What the writes of one pass share.
import { DEFAULT_PROFILE_PATH } from '../document/settings-leaves';
import { isLive, recordOf, type SyncDoc } from '../document/sync-doc';
import type { EngineContext } from '../engine/engine-context';
import { leavesOfBlock } from '../merge/merge-settings';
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

export const defaultProfileKey = ({ doc }: Pass) => leavesOfBlock(doc.settings).get(DEFAULT_PROFILE_PATH)?.value;

/** "pending": the group has this profile, and this computer does not have it yet. */
export function profileRefState({ translator, doc }: Pass, key: unknown): 'live' | 'pending' | 'dead' {
  if (typeof key !== 'string' || translator.keyToLocal('networkProfiles', key) !== null) return 'live';
  return isLive(recordOf(doc, 'networkProfiles', key)) ? 'pending' : 'dead';
}
