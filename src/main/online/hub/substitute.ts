// Without the link to the hub this computer is not paired.
import type { Lang } from '../../../shared/base/language';
import type { HubStatus } from '../../../shared/online/hub-status';
import { markSubstitute, neverCalls, refusalsOf } from '../../base/substitutes/substitute';
import { refuseWith } from '../../base/substitutes/unavailable';
import type { HubClient } from './contract';

/**
 * A function, so each call builds a new object, and a caller that alters its answer changes nobody
 * else's.
 */
const unpaired = (): HubStatus => ({
  connection: 'unpaired',
  device: null,
  lastConnectedAt: null,
  lastError: null,
  nextRetryAt: null,
  hubUrl: '',
});

/**
 * The refusals are spread first, so `status` and `onChange` win over refusals of the same names.
 */
export const createHubSubstitute = ({ lang }: { lang: () => Lang }): HubClient =>
  markSubstitute({ ...refusalsOf('hub', refuseWith(lang)), status: unpaired, onChange: neverCalls });
