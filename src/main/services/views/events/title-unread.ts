// Reads unread counts from the titles of services whose sites show them there.

import { shortenToCharacters } from '../../../../shared/base/cut-text';
import type { UnreadStrategy } from '../../../../shared/services/catalog';
import { effectiveUnreadStrategy, unreadFromTitle } from '../../../../shared/services/title-unread';
import { nextUnreadUnit, titleUnreadUnit } from '../../registry/unread-unit';
import type { ServiceAddresses } from '../service-addresses';
import type { ViewEntry } from '../service-view';
import type { ViewsDeps } from '../views-deps';

const UNREAD_TITLE_MAX = 256; // code points

export type TitleUnread = ReturnType<typeof createTitleUnread>;
export type TitleUnreadDeps = {
  application: Pick<ViewsDeps, 'registry' | 'getDefinition' | 'runtime' | 'now'>;
  addresses: Pick<ServiceAddresses, 'isOwnPage'>;
};

export function createTitleUnread({ application, addresses }: TitleUnreadDeps) {
  const { registry, getDefinition, runtime, now } = application;
  /** How the service's count is read; null for a service that nobody knows. */
  function strategyOf(id: string): UnreadStrategy | null {
    const service = registry.get(id);
    const definition = service && getDefinition(service.type);
    return definition ? effectiveUnreadStrategy(service, definition.unread) : null;
  }

  function noteCount(view: ViewEntry, count: number) {
    if (runtime.get(view.id)?.unread !== count) view.lastUse.touch('unread');
  }

  /** Shows a drop to zero once it has lasted. */
  function scheduleTitleSettle(view: ViewEntry) {
    const dueAt = view.titleUnread.dueAt();
    if (dueAt === null) return;
    view.delays.after(Math.max(0, dueAt - now()), () => {
      const unread = view.titleUnread.settle(now());
      if (unread === null) {
        scheduleTitleSettle(view); // timers may fire a moment before their time
        return;
      }
      noteCount(view, unread);
      runtime.patch(view.id, { unread });
    });
  }

  return Object.freeze({
    strategyOf,

    /** After the service's pattern has changed: the new count shows at once. */
    recount({ id, page, titleUnread }: ViewEntry) {
      titleUnread.reset();
      const strategy = strategyOf(id);
      if (strategy?.kind !== 'title' || !addresses.isOwnPage(id, page.url)) return;
      const unread = unreadFromTitle(page.title, strategy);
      titleUnread.next(unread, now());
      runtime.patch(id, { unread });
    },

    titleChanged(view: ViewEntry, fullTitle: string) {
      const { id, page } = view;
      const title = shortenToCharacters(fullTitle, UNREAD_TITLE_MAX);
      const strategy = strategyOf(id);
      if (strategy?.kind !== 'title' || !addresses.isOwnPage(id, page.url)) {
        runtime.patch(id, { title });
        return;
      }
      const wasPending = view.titleUnread.dueAt() !== null;
      const unread = view.titleUnread.next(unreadFromTitle(fullTitle, strategy), now());
      if (unread !== null) noteCount(view, unread);
      else if (!wasPending) scheduleTitleSettle(view);
      const unreadUnit = nextUnreadUnit(runtime.get(id)?.unreadUnit, titleUnreadUnit(strategy));
      runtime.patch(id, { title, unreadUnit, ...(unread !== null && { unread }) });
    },
  });
}
