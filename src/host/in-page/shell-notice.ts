// A line that the window shows for a moment above all its pages, also above one that fills the screen.
import type { ShellFunctions } from './desktop-functions';
import { make } from './layer';

const SHOWN_MS = 7_000;
/** Like the browser's own notice in fullscreen, and right below it. */
const STYLE = `position:fixed;inset:112px 0 auto;width:max-content;max-width:80vw;margin:0 auto;padding:14px 32px;border:0;
  box-sizing:border-box;overflow:hidden;text-overflow:ellipsis;white-space:nowrap;background:#292a2d;color:#fff;
  font:17px/24px "Inter Variable",Inter,"Segoe UI",system-ui,sans-serif;font-variant-emoji:unicode;pointer-events:none;`;

export function createShellNotice(): ShellFunctions {
  let notice: HTMLElement | null = null;
  let timer = 0;

  // What came last to the browser's top layer lies above the others there.
  const raise = () => {
    notice?.hidePopover();
    notice?.showPopover();
  };
  document.addEventListener('fullscreenchange', raise);

  return {
    showNotice(text: string | null) {
      notice?.remove();
      notice = null;
      if (text === null) return;
      notice = make('div', { popover: 'manual', role: 'status', style: STYLE }, text);
      document.body.append(notice);
      raise();
      clearTimeout(timer);
      timer = setTimeout(() => {
        notice?.remove();
        notice = null;
      }, SHOWN_MS);
    },
  };
}
