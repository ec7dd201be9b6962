// Gives call detection a place in the application.
import type { CallService } from '../../sharing/calls/contract';
import { createCallsSubstitute } from '../../sharing/calls/substitute';
import { callsUiPart } from '../../sharing/calls/ui-part';
import type { Feature, FeatureDeps } from './feature';

export function wireCalls({ lang }: FeatureDeps): Feature<CallService, 'calls'> {
  const calls = createCallsSubstitute({ lang });
  return { service: calls, ui: callsUiPart(calls), start: calls.start, stop: calls.stop };
}
