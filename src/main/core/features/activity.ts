// Gives the activity log a place in the application.
import { join } from 'node:path';
import { type ActivityStore, createActivityStore } from '../../assistant/activity/activity-store';
import { activityUiPart } from '../../assistant/activity/ui-part';
import type { Feature, FeatureDeps } from './feature';

export function wireActivity({ userData, timers, log }: FeatureDeps): Feature<ActivityStore, 'activity'> {
  const activity = createActivityStore({ path: join(userData, 'activity.json'), timers, log: log.child('activity') });
  // The store needs no `start`: it is ready as soon as somebody first asks for it. Stopping means
  // `flush`, which the application waits for, and `erase` serves the wipe of local data.
  return { service: activity, ui: activityUiPart(activity), stop: activity.flush, clearLocalData: activity.erase };
}
