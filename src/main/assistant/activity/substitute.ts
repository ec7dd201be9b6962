// Without the activity log no command is remembered.
import { markSubstitute, neverCalls } from '../../base/substitutes/substitute';
import type { ActivityLog } from './contract';

export const createActivitySubstitute = (): ActivityLog =>
  markSubstitute({ list: () => [], clear() {}, onEntry: neverCalls });
