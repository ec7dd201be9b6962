// What the main window's page asks and hears of the activity log.
import { requestsFrom } from '../../base/ui-parts/requests-from';
import type { UiPartsOf } from '../../base/ui-parts/ui-parts';
import type { ActivityLog } from './contract';

export const activityUiPart = (activity: ActivityLog): UiPartsOf<'activity'> => ({
  activity: { requests: requestsFrom('activity', activity), events: { 'activity:entry': activity.onEntry } },
});
