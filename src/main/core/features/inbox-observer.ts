// Gives the observer of chat lists a place in the application. It rests until the hub asks for a list.
import type { InboxObserver } from '../../../shared/assistant/inbox-observation';
import { CHAT_LIST_PAGES } from '../../assistant/automation/inbox/chat-list-pages';
import { createInboxObserver } from '../../assistant/automation/inbox/inbox-observer';
import type { Feature, FeatureDeps } from './feature';

export function wireInboxObserver({ core, desktop, features, now, timers, log }: FeatureDeps): Feature<InboxObserver> {
  return {
    service: createInboxObserver({
      pages: CHAT_LIST_PAGES,
      registry: core.registry,
      runtime: core.runtime,
      views: { pageOf: core.views.pageOf, holdAwake: core.views.sleep.holdAwake },
      notifications: desktop.notifications.bus,
      sendGuard: () => features.sendGuard,
      now,
      timers,
      log: log.child('automation'),
    }),
  };
}
