// The one tooltip of the main window. The window's shell page draws it.
import type { Theme, Tooltip } from '../api';
import type { ShellPage } from '../browser/target';
import type { TooltipRequest } from '../in-page/tooltip-layer';

export function createTooltips({ shell, theme }: { shell: ShellPage; theme: Pick<Theme, 'prefersDark'> }) {
  let isWanted = false;
  let isDismissed = false;

  return Object.freeze({
    setTooltip(tooltip: Tooltip | null) {
      if (!tooltip) {
        if (isWanted) shell.call('hideTooltip');
        isWanted = false;
        isDismissed = false;
        return;
      }
      isWanted = true;
      const request: TooltipRequest = { ...tooltip, theme: theme.prefersDark ? 'dark' : 'light' };
      if (!isDismissed) shell.call('showTooltip', request);
    },
    /** The person goes on in another page, though the pointer still rests on the control. */
    dismiss() {
      if (!isWanted || isDismissed) return;
      isDismissed = true;
      shell.call('hideTooltip');
    },
  });
}
