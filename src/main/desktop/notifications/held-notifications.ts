// What waits until the privacy screen is gone. Messages wait as the page sent them: what may be shown of them is
// decided when they come out.
import type { ServiceNotificationMessage } from '../../../shared/services/page-message-schemas';
import type { SystemNotificationOptions } from './system-notice';

const MAX_HELD = 200;
const MAX_HELD_SYSTEM = 10;
const MAX_RELEASED_SERVICES = 20;

type HeldMessage = { serviceId: string; message: ServiceNotificationMessage };
export type HeldNews = { serviceId: string; count: number; last: ServiceNotificationMessage };

/** One entry for each service, the one with the latest message at the end. */
export function coalesceHeld(messages: readonly HeldMessage[], max = MAX_RELEASED_SERVICES): readonly HeldNews[] {
  const news = new Map<string, HeldNews>();
  for (const { serviceId, message } of messages) {
    const count = (news.get(serviceId)?.count ?? 0) + 1;
    news.delete(serviceId);
    news.set(serviceId, { serviceId, count, last: message });
  }
  return [...news.values()].slice(-max);
}

export function createHeldNotifications(onCountChanged: (count: number) => void) {
  let messages: readonly HeldMessage[] = [];
  let notices: readonly SystemNotificationOptions[] = [];

  function setMessages(next: readonly HeldMessage[]) {
    if (next.length === 0 && messages.length === 0) return;
    messages = next;
    onCountChanged(messages.length);
  }

  return Object.freeze({
    count: () => messages.length,
    addMessage(serviceId: string, message: ServiceNotificationMessage) {
      setMessages([...messages, { serviceId, message }].slice(-MAX_HELD));
    },
    /** A newer notice takes the place of one with the same tag. */
    addNotice(notice: SystemNotificationOptions) {
      const others = notices.filter(({ tag }) => !tag || tag !== notice.tag);
      notices = [...others, notice].slice(-MAX_HELD_SYSTEM);
    },
    dropNotices(isMeant: (notice: SystemNotificationOptions) => boolean) {
      notices = notices.filter((notice) => !isMeant(notice));
    },
    dropMessages(isMeant: (held: HeldMessage) => boolean) {
      const others = messages.filter((held) => !isMeant(held));
      if (others.length < messages.length) setMessages(others);
    },
    /** Nothing is held afterwards. */
    takeAll() {
      const held = { news: coalesceHeld(messages), notices };
      notices = [];
      setMessages([]);
      return held;
    },
  });
}
