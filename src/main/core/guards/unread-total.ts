// Shows on the application's icon and in the tray how much is unread.
import { clampUnread } from '../../../shared/title-unread';
import { badgeSummary } from '../../services/badge-summary';
import type { ServiceRegistry } from '../../services/registry';
import type { ServiceRuntime } from '../../services/runtime';
import type { DesktopParts } from '../desktop-parts';
import type { NeededFeatures } from '../feature';

export type UnreadTotalDeps = {
  registry: Pick<ServiceRegistry, 'list'>;
  runtime: Pick<ServiceRuntime, 'all'>;
  chat: NeededFeatures['chat'];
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
