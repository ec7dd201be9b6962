// What the main window's page asks and hears of the updater.
import { requestsFrom } from '../../base/ui-parts/requests-from';
import type { UiPartsOf } from '../../base/ui-parts/ui-parts';
import type { UpdateService } from './contract';

/**
 * Requests go to the update service, and its two subscriptions become events for the page.
 */
export const updatesUiPart = (updates: UpdateService, showWindow: () => void): UiPartsOf<'updates'> => ({
  updates: {
    requests: requestsFrom('updates', updates),
    events: {
      'updates:statusChanged': updates.onChange,
      'ui:openUpdates': (push) =>
        updates.onOpenWanted((request) => {
          // The window is shown before the page is told, so that the page opens Updates in a
          // window people can see.
          showWindow();
          push(request);
        }),
    },
  },
});
