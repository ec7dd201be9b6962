// Without ad blocking every request passes.
import { markSubstitute, neverCalls } from '../../../base/substitutes/substitute';
import type { Blocker } from './contract';

export const createBlockerSubstitute = (): Blocker =>
  markSubstitute({
    // The same figures a tracker gives before its first count and without a bundle.
    stats: () => ({ blockedByService: {}, totalBlocked: 0, listsVersion: null }),
    onChange: neverCalls,
  });
