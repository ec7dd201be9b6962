// What the core needs of the desktop around its window: notifications, tray, menus and keys. While a part is missing,
// the one here does nothing in its place.
import type { Window } from '../../host/api';
import type { ContextMenuActions, ViewsDeps } from '../views/views-deps';

export type SystemNotice = {
  title: string;
  body: string;
  /** Shown where nobody may read over the user's shoulder. */
  privateBody: string;
  isSilent?: boolean;
  tag?: string;
  onClick?: () => void;
};

export type DesktopParts = {
  notifications: {
    showSystem(notice: SystemNotice): void;
    forgetInstance(serviceId: string): void;
    closeAllForLock(): void;
    dispose(): void;
  };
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

export const NO_DESKTOP_PARTS: DesktopParts = Object.freeze({
  notifications: { showSystem: ignore, forgetInstance: ignore, closeAllForLock: ignore, dispose: ignore },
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
});
