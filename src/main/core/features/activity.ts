// Gives the activity log a place in the application.
import type { ActivityLog } from '../../assistant/activity/contract';
import { createActivitySubstitute } from '../../assistant/activity/substitute';
import { activityUiPart } from '../../assistant/activity/ui-part';
import type { Feature } from './feature';

export function wireActivity(): Feature<ActivityLog, 'activity'> {
  const activity = createActivitySubstitute();
  return { service: activity, ui: activityUiPart(activity) };
}
