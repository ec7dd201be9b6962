// Without network profiles every service takes the computer's own way.
import type { Lang } from '../../../shared/base/language';
import { markSubstitute, neverCalls, refusalsOf } from '../../base/substitutes/substitute';
import { refuseWith } from '../../base/substitutes/unavailable';
import type { NetworkService } from './contract';

export const createNetworkSubstitute = ({ lang }: { lang: () => Lang }): NetworkService =>
  markSubstitute({
    ...refusalsOf('network', refuseWith(lang)),
    // These stand after the spread so that they replace a refusal of the same name: whoever reads
    // the profiles gets an empty answer instead of an error.
    list: () => [],
    statuses: () => ({}),
    onChange: neverCalls,
    onStatusChange: neverCalls,
  });
