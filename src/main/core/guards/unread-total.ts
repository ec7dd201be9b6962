// Shows on the application's icon and in the tray how much is unread.
import { clampUnread } from '../../../shared/services/title-unread';
import { badgeSummary } from '../../services/registry/badge-summary';
import type { ServiceRegistry } from '../../services/registry/registry';
import type { ServiceRuntime } from '../../services/registry/runtime';
import type { Features } from '../features/feature-list';
import type { DesktopParts } from '../wiring/desktop-parts';

export type UnreadTotalDeps = {
  registry: Pick<ServiceRegistry, 'list'>;
  runtime: Pick<ServiceRuntime, 'all'>;
  chat: Features['chat'];
  desktop: Pick<DesktopParts, 'badge' | 'tray'>;
};

export const createUnreadTotal =
  ({ registry, runtime, chat, desktop }: UnreadTotalDeps) =>
  (): void => {
    const services = badgeSummary(registry.list(), runtime.all());
    const total = clampUnread(services.count + chat.badgeCount());
    const hasNotice = chat.noticePending();
    desktop.badge.setCount(total, services.dot || hasNotice);
    desktop.tray.setUnread(total, services.dot, hasNotice);
  };
