// A layer of the shell page above all views, for menus, boxes and tooltips. Its colours are those of the application's own page.
import { addLayerFont } from './layer-font';

const STYLE = `
:host { all: initial; position: fixed; inset: 0; z-index: 2147483000; color-scheme: dark; -webkit-app-region: no-drag; app-region: no-drag;
  --raised: light-dark(#ffffff, #22222e); --text: light-dark(#16161d, #f2f2f7); --muted: light-dark(#4d4d5c, #b4b4c4);
  --subtle: light-dark(#606070, #9494a8); --line: light-dark(rgb(22 22 45 / .1), rgb(235 235 255 / .09));
  --line-strong: light-dark(rgb(22 22 45 / .2), rgb(235 235 255 / .18)); --hover: light-dark(rgb(22 22 45 / .06), rgb(235 235 255 / .08));
  --accent: #7a42ec; --accent-text: light-dark(#6d28d9, #ab91fb); --warning: light-dark(#8a4406, #fbbf24);
  --warning-soft: light-dark(rgb(245 158 11 / .15), rgb(251 191 36 / .12)); --accent-soft: color-mix(in srgb, var(--accent) 14%, transparent);
  --edge: light-dark(rgb(22 22 45 / .09), rgb(235 235 255 / .1)); --shade: light-dark(rgb(22 22 45 / .2), rgb(0 0 0 / .6));
  --control: light-dark(#84849a, #74748c);
  font: 13px/19px "Inter Variable", Inter, "Segoe UI", system-ui, -apple-system, "Noto Sans", sans-serif; font-variant-emoji: unicode; color: var(--text);
  -webkit-font-smoothing: antialiased; user-select: none; }
:host([data-theme="light"]) { color-scheme: light; }
@media (prefers-contrast: more) {
  :host { --muted: var(--text); --subtle: var(--text); --line: var(--control); --line-strong: var(--text); --edge: var(--control); }
}
@media (forced-colors: active) { [role="menu"], [role="alertdialog"], [role="tooltip"] { border: 1px solid; } }
* { box-sizing: border-box; }
@keyframes appear { from { opacity: 0; scale: .97; } }
@keyframes fade { from { opacity: 0; } }
@media (prefers-reduced-motion: reduce) { * { animation-duration: .01ms !important; } }
`;

export type LayerTheme = 'light' | 'dark';
export type LayerLook = {
  theme: LayerTheme;
  /** Null: violet. */
  accent?: { fill: string; onLight: string; onDark: string } | null;
};
export type Layer = {
  root: ShadowRoot;
  /** Takes the layer away; who had the focus before has it again. */
  close(): void;
};

/** Lies above all views and leaves the keyboard alone. */
export function drawLayer({ theme, accent }: LayerLook, style: string): ShadowRoot {
  addLayerFont();
  const host = document.createElement('div');
  host.dataset['theme'] = theme;
  if (accent) {
    host.style.setProperty('--accent', accent.fill);
    host.style.setProperty('--accent-text', `light-dark(${accent.onLight}, ${accent.onDark})`);
  }
  const root = host.attachShadow({ mode: 'open' });
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(STYLE + style);
  root.adoptedStyleSheets = [sheet];
  document.body.append(host);
  return root;
}

/** For what takes the keyboard: until it closes, no view gets it. */
export function openLayer(look: LayerLook, style: string): Layer {
  const active = document.activeElement;
  const controlBelow = active?.shadowRoot?.activeElement; // of another layer, which cannot take the keyboard itself
  const root = drawLayer(look, style);
  root.host.toggleAttribute('data-layer');
  return {
    root,
    close() {
      root.host.remove();
      const hadKeyboard = controlBelow?.isConnected ? controlBelow : document.querySelector('[data-had-keyboard]');
      const focusedBefore = hadKeyboard ?? active;
      if (focusedBefore instanceof HTMLElement) focusedBefore.focus({ preventScroll: true });
    },
  };
}

/** To a view, for one step of its remote viewer: it comes back by itself. */
export const isKeyboardLent = () => document.activeElement?.matches('[data-borrows-keyboard]') ?? false;

type Attributes = Readonly<Record<string, string | number | boolean | null | undefined>>;

/** Attributes that are null, false or missing are left out. Children that are texts stay plain text. */
export function make(tag: string, attributes: Attributes = {}, ...children: ReadonlyArray<Node | string>): HTMLElement {
  const element = document.createElement(tag);
  for (const [name, value] of Object.entries(attributes)) {
    if (value === null || value === undefined || value === false) continue;
    element.setAttribute(name, value === true ? '' : String(value));
  }
  element.append(...children);
  return element;
}

/** A line drawing of 24 x 24. */
export function drawIcon(...paths: readonly string[]): SVGElement {
  const create = (tag: string, attributes: Record<string, string>) => {
    const element = document.createElementNS('http://www.w3.org/2000/svg', tag);
    for (const [name, value] of Object.entries(attributes)) element.setAttribute(name, value);
    return element as SVGElement;
  };
  const line = {
    fill: 'none',
    stroke: 'currentColor',
    'stroke-width': '2',
    'stroke-linecap': 'round',
    'stroke-linejoin': 'round',
  };
  const icon = create('svg', { viewBox: '0 0 24 24', 'aria-hidden': 'true', ...line });
  icon.append(...paths.map((d) => create('path', { d })));
  return icon;
}
