// What the main window's page asks and hears of call detection.
import { requestsFrom } from '../../base/ui-parts/requests-from';
import type { UiPartsOf } from '../../base/ui-parts/ui-parts';
import type { CallService } from './contract';

export const callsUiPart = (calls: CallService): UiPartsOf<'calls'> => ({
  calls: { requests: requestsFrom('calls', calls), events: { 'calls:state': calls.onChange } },
});
