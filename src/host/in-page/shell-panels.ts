// Popup windows of services are drawn inside the window: a frame with title and close button, and the popup's view in it.
import type { ShellFunctions, Tell } from './desktop-functions';
import { drawIcon, make } from './layer';
import type { WireRectangle } from './page-wire';

export const PANEL_BAR = 36;
const STYLE = `
:host { all: initial; position: fixed; color-scheme: dark; app-region: no-drag; font: 13px/19px "Inter Variable", Inter, "Segoe UI", system-ui, sans-serif; font-variant-emoji: unicode; }
.panel { position: absolute; inset: 0; box-sizing: border-box; border-radius: 10px; border: 1px solid light-dark(rgb(22 22 45 / .12), rgb(235 235 255 / .14));
  background: light-dark(#fff, #18181f); color: light-dark(#16161d, #f2f2f7); box-shadow: 0 24px 64px rgb(0 0 0 / .5); user-select: none; }
.bar { display: flex; align-items: center; height: ${PANEL_BAR}px; padding: 0 6px 0 14px; gap: 8px; cursor: move; touch-action: none; }
.title { flex: 1; display: flex; min-width: 0; white-space: pre; }
.title > * { overflow: hidden; text-overflow: ellipsis; }
.host { flex: 0 1 auto; direction: rtl; font-weight: 500; } /* a long one loses its beginning: the end says whose it is */
.text { flex: 1 1000 0; }
button { all: unset; display: grid; place-items: center; width: 28px; height: 28px; border-radius: 6px; }
button:hover { background: light-dark(rgb(22 22 45 / .07), rgb(235 235 255 / .1)); }
button:focus-visible { outline: 2px solid #8b5cf6; }
svg { width: 16px; height: 16px; }
.corner { position: absolute; right: -6px; bottom: -6px; width: 18px; height: 18px; cursor: nwse-resize; touch-action: none; }`;

type Panel = { host: HTMLElement; title: HTMLElement };

export function createShellPanels(tell: Tell): ShellFunctions {
  const panels = new Map<number, Panel>();

  /** Reports how far the pointer went since it was pressed; the host then places panel and view together. */
  const follow = (element: HTMLElement, panel: number, kind: 'move' | 'resize') => {
    element.addEventListener('pointerdown', (pressed) => {
      element.setPointerCapture(pressed.pointerId);
      const move = ({ screenX, screenY }: PointerEvent) =>
        tell('panelDragged', { panel, kind, x: screenX - pressed.screenX, y: screenY - pressed.screenY });
      tell('panelDragStarted', { panel });
      element.addEventListener('pointermove', move);
      element.addEventListener('lostpointercapture', () => element.removeEventListener('pointermove', move), {
        once: true,
      });
    });
  };

  return {
    createPanel(panel: number, closeLabel: string) {
      // A screen reader says a control that the Tab key reaches from another page only in an application.
      const host = make('div', { 'data-panel': true, role: 'application' });
      const root = host.attachShadow({ mode: 'open' });
      const sheet = new CSSStyleSheet();
      sheet.replaceSync(STYLE);
      root.adoptedStyleSheets = [sheet];
      const title = make('div', { class: 'title', id: 'title' });
      const close = make('button', { 'aria-label': closeLabel, tabindex: '0' }, drawIcon('M6 6l12 12', 'M18 6L6 18'));
      close.addEventListener('pointerdown', (event) => event.stopPropagation());
      close.addEventListener('mousedown', (event) => event.preventDefault()); // the popup keeps the keyboard: it may ask
      close.addEventListener('click', () => tell('panelClosed', { panel }));
      const bar = make('div', { class: 'bar' }, title, close);
      const corner = make('div', { class: 'corner' });
      follow(bar, panel, 'move');
      follow(corner, panel, 'resize');
      root.append(make('div', { class: 'panel', role: 'dialog', 'aria-labelledby': 'title' }, bar, corner));
      document.body.append(host);
      panels.set(panel, { host, title });
    },
    placePanel(panel: number, { x, y, width, height }: WireRectangle, layer: number, isShown: boolean, theme: string) {
      const { host } = panels.get(panel) ?? {};
      if (!host) return;
      host.style.cssText = `left:${x}px;top:${y}px;width:${width}px;height:${height}px;z-index:${layer};color-scheme:${theme};`;
      host.hidden = !isShown;
      if (!isShown) host.style.display = 'none';
    },
    setPanelTitle(panel: number, text: string, host: string) {
      const name = make('span', { class: 'host' }, make('bdi', { dir: 'ltr' }, host));
      panels.get(panel)?.title.replaceChildren(name, make('span', { class: 'text' }, text.slice(host.length)));
    },
    removePanel(panel: number) {
      panels.get(panel)?.host.remove();
      panels.delete(panel);
    },
  };
}
