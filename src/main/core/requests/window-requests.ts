// The buttons of the title bar that the page draws itself.
import type { MainWindowController } from '../../window/main-window';
import type { RequestHandlers } from './request-handlers';

export const windowRequests = (
  mainWindow: Pick<MainWindowController, 'window' | 'isVisible' | 'isSeen'>,
): RequestHandlers => ({
  'window:minimize': () => mainWindow.window()?.minimize(),
  'window:toggleMaximize'() {
    const window = mainWindow.window();
    if (window?.isMaximized) window.unmaximize();
    else window?.maximize();
  },
  /** The window decides whether that hides it in the tray. */
  'window:close': () => mainWindow.window()?.close(),
  'window:isMaximized': () => mainWindow.window()?.isMaximized ?? false,
  'window:isShown': mainWindow.isVisible,
  'window:isSeen': mainWindow.isSeen,
});
