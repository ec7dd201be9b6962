// What the main window's page asks of its window: the buttons of the title bar that it draws itself, whether somebody
// sees it, and the tooltips, which must lie above the services.
import type { Host } from '../../../host/api';
import type { UiPartsOf } from '../../base/ui-parts/ui-parts';
import type { MainWindowController } from './main-window';

export const windowUiPart = (
  mainWindow: Pick<MainWindowController, 'window' | 'isVisible' | 'isSeen'>,
  { setTooltip }: Pick<Host, 'setTooltip'>,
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
    notices: { 'window:tooltip': setTooltip },
  },
});
