// The frame of a popup or picker. The shell page draws it in the system's window, with a bar to move and close it by.
import type { Point, Rectangle, Size, WindowKind } from '../../api';
import type { ShellPage } from '../target';
import type { OsWindow } from './os-window';

export type PanelDeps = {
  id: number;
  kind: WindowKind;
  closeLabel: string;
  os: Pick<OsWindow, 'state'>;
  shell: Pick<ShellPage, 'call'>;
  prefersDark: () => boolean;
  /** The part of the window that popups may cover; null: all below the title bar. */
  popupArea: () => Rectangle | null;
};

const BAR = 36;
const EDGE = 1;
const CORNER = 9;
const MARGIN = 8;
const TITLE_BAR = 40; // of the window around the panels; the system's own buttons are there

/** What the frame adds to the content. */
export const PANEL_FRAME: Size = { width: 2 * EDGE, height: BAR + EDGE };

export function createPanel({ id, kind, closeLabel, os, shell, prefersDark, popupArea }: PanelDeps) {
  shell.call('createPanel', id, closeLabel);

  /** What the window itself has to say stays free of popups. */
  function resolveArea({ x, y, width, height }: Rectangle = os.state): Rectangle {
    const area = kind === 'popup' ? popupArea() : null;
    if (area) return { ...area, x: x + area.x, y: y + area.y };
    return { x: x + MARGIN, y: y + TITLE_BAR, width: width - 2 * MARGIN, height: height - TITLE_BAR - MARGIN };
  }

  return Object.freeze({
    corner: CORNER,
    resolveArea,
    /** It can be moved and closed by its bar only, so that never leaves the window. */
    keepBarInReach(wanted: Rectangle): Rectangle {
      const { x, y, width, height } = resolveArea();
      const within = (value: number, least: number, most: number) => Math.max(least, Math.min(value, most));
      return {
        ...wanted,
        x: within(wanted.x, x - Math.max(0, wanted.width - width), Math.max(x, x + width - wanted.width)),
        y: within(wanted.y, y, Math.max(y, y + height - BAR)),
      };
    },
    /** Where its content begins in the system's window. */
    offset: ({ x, y }: Rectangle): Point => ({ x: x - os.state.x + EDGE, y: y - os.state.y + BAR }),
    place({ x, y, width, height }: Rectangle, layer: number, isVisible: boolean) {
      const outside = { x: x - os.state.x, y: y - os.state.y, width, height };
      shell.call('placePanel', id, outside, layer, isVisible, prefersDark() ? 'dark' : 'light');
    },
    setTitle: (text: string, host: string) => void shell.call('setPanelTitle', id, text, host),
    remove: () => void shell.call('removePanel', id),
  });
}
