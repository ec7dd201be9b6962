// The desktop around the application's window: notifications, tray, menus and keys.
import type { Host, Window } from '../../host/api';
import type { Logger } from '../logging/log';
import { createNotificationCenter, type NotificationCenter } from '../notifications/notification-center';
import type { Timers } from '../timing/timers';
import type { ContextMenuActions, ViewsDeps } from '../views/views-deps';
import type { MainWindowController } from '../window/main-window';
import type { Core } from './create-core';
import type { NeededFeatures } from './feature';

export type DesktopParts = {
  notifications: NotificationCenter;
  /** `exists`: the user finds the application there when its window is closed. */
  tray: {
    start(): void;
    exists(): boolean;
    refreshMenu(): void;
    setUnread(count: number, hasDot: boolean, hasNotice: boolean): void;
    destroy(): void;
  };
  badge: { setCount(count: number, hasDot: boolean): void; setOverlay(picture: string | null, unread: number): void };
  taskbarMark: (window: Window) => { setScreenShare(isActive: boolean): void };
  /** Installs the application's menu in the language of the moment. */
  installMenu: () => void;
  globalShortcut: { apply(): void; dispose(): void };
  keys: ViewsDeps['keys'];
  buildContextMenu: ViewsDeps['buildContextMenu'];
};

const ignore = () => {};

/** What is missing still does nothing in its place. */
const MISSING_PARTS: Omit<DesktopParts, 'notifications'> = {
  tray: { start: ignore, exists: () => false, refreshMenu: ignore, setUnread: ignore, destroy: ignore },
  badge: { setCount: ignore, setOverlay: ignore },
  taskbarMark: () => ({ setScreenShare: ignore }),
  installMenu: ignore,
  globalShortcut: { apply: ignore, dispose: ignore },
  keys: { rules: () => [], onPressed: ignore },
  buildContextMenu: (_facts: unknown, actions: ContextMenuActions) => [
    { label: 'Copy', run: actions.copy },
    { label: 'Paste', run: actions.paste },
  ],
};

export type DesktopPartsDeps = {
  host: Host;
  core: Core;
  features: Pick<NeededFeatures, 'lock' | 'screenShare'>;
  mainWindow: () => MainWindowController | null;
  timers: Timers;
  log: Logger;
};

export function createDesktopParts(deps: DesktopPartsDeps): DesktopParts {
  const { host, core, features, mainWindow, timers, log } = deps;
  const { registry, workspaces, views, settings, lang } = core;
  return {
    ...MISSING_PARTS,
    notifications: createNotificationCenter({
      host,
      log: log.child('notifications'),
      timers,
      now: Date.now,
      settings,
      registry,
      lang,
      serviceIcon: async () => null,
      isFocusedOn: views.isFocusedOn,
      isWorkspaceMuted(id) {
        const workspaceId = registry.get(id)?.workspaceId;
        return workspaceId ? workspaces.get(workspaceId)?.muted === true : false;
      },
      isContentHidden: features.lock.contentHidden,
      isScreenShared: () => features.screenShare.status().shares.some(({ sourceKind }) => sourceKind === 'screen'),
      onClick(id, notificationId) {
        mainWindow()?.show();
        if (!registry.get(id)) return;
        views.activate(id);
        views.deliverNotificationClick(id, notificationId);
      },
      onActivity: views.touch,
    }),
  };
}
