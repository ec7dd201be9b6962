// Draws the tooltips that the page asks for, as the window around it does.
import { createTooltipLayer } from '../../host/in-page/tooltip-layer';
import type { NoticeArguments } from '../../shared/bridge/message-types';

const layer = createTooltipLayer();

export function playTooltip([tooltip]: NoticeArguments<'window:tooltip'>) {
  if (!tooltip) return layer.hideTooltip();
  const isLight = getComputedStyle(document.documentElement).colorScheme === 'light';
  layer.showTooltip({ ...tooltip, theme: isLight ? 'light' : 'dark' });
}
