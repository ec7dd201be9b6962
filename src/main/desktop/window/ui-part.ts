// The buttons of the title bar that the main window's page draws itself, and whether somebody sees that page.
import type { UiPartsOf } from '../../base/ui-parts/ui-parts';
import type { MainWindowController } from './main-window';

export const windowUiPart = (
  mainWindow: Pick<MainWindowController, 'window' | 'isVisible' | 'isSeen'>,
): UiPartsOf<'window'> => ({
  window: {
    requests: {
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
    },
  },
});
