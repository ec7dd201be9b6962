// Gives the observer of chat lists a place in the application. It rests until the hub asks for a list.
import type { InboxObserver } from '../../../shared/assistant/inbox-observation';
import { type ChatListTable, createInboxObserver } from '../../assistant/automation/inbox/inbox-observer';
import type { Feature, FeatureDeps } from './feature';

const CHAT_LISTS: ChatListTable = new Map([
  ['whatsapp', async () => (await import('../../assistant/automation/inbox/chat-list-pages')).whatsappChatList],
  ['telegram', async () => (await import('../../assistant/automation/inbox/chat-list-pages')).telegramChatList],
]);

export function wireInboxObserver({ core, desktop, features, now, timers, log }: FeatureDeps): Feature<InboxObserver> {
  return {
    service: createInboxObserver({
      pages: CHAT_LISTS,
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
