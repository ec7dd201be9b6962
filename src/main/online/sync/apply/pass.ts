// What the writes of one pass share.
import { DEFAULT_PROFILE_PATH } from '../document/settings-leaves';
import { isLive, recordOf, type SyncDoc } from '../document/sync-doc';
import type { EngineContext } from '../engine/engine-context';
import { leavesOfBlock } from '../merge/merge-settings';
import type { Expectation } from './expectation';

export type Pass = EngineContext & {
  /** The merged one. */
  readonly doc: SyncDoc;
  readonly expected: Expectation;
};

/** What became of one thing that the group has won. */
export type Outcome =
  | 'created'
  | 'updated'
  /** Updated, but for the network route, which now has to be sent. */
  | 'updated_keeping_route'
  | 'removed'
  | 'nothing_to_do'
  /** The user has changed it meanwhile. */
  | 'left_to_user'
  /** What it refers to is gone. */
  | 'postponed'
  | 'failed';

export const defaultProfileKey = ({ doc }: Pass) => leavesOfBlock(doc.settings).get(DEFAULT_PROFILE_PATH)?.value;

/** "pending": the group has this profile, and this computer does not have it yet. */
export function profileRefState({ translator, doc }: Pass, key: unknown): 'live' | 'pending' | 'dead' {
  if (typeof key !== 'string' || translator.keyToLocal('networkProfiles', key) !== null) return 'live';
  return isLive(recordOf(doc, 'networkProfiles', key)) ? 'pending' : 'dead';
}
