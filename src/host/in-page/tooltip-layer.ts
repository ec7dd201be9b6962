// Draws the explanation of a control above the views. It is there to be read: the pointer and the keyboard pass by it.
import { drawLayer, type LayerTheme, make } from './layer';
import { resolveTooltipPlace, type TooltipWish } from './tooltip-place';

export type TooltipRequest = TooltipWish & {
  title: string;
  lines: readonly string[];
  keys: readonly string[];
  theme: LayerTheme;
};

const STYLE = `
:host { inset: auto; pointer-events: none; }
.tooltip { position: fixed; top: 0; left: 0; display: flex; align-items: center; gap: 8px; max-width: 280px; max-height: calc(100vh - 16px);
  overflow: hidden; padding: 6px 10px; border-radius: 8px; background: var(--raised); font-size: 12px; line-height: 17px; overflow-wrap: anywhere;
  animation: appear .14s cubic-bezier(.2,.8,.2,1);
  box-shadow: 0 0 0 1px var(--edge), 0 4px 10px -2px rgb(0 0 0 / .16), 0 16px 36px -8px var(--shade); }
p { margin: 0; }
.title { font-weight: 600; }
.title ~ p { color: var(--muted); }
.keys { flex: none; display: flex; gap: 2px; }
kbd { display: grid; place-items: center; min-width: 18px; height: 18px; padding: 0 4px; border: 1px solid var(--line-strong); border-radius: 4px;
  background: var(--hover); color: var(--muted); font-weight: 500; font-size: 10.5px; font-family: inherit; line-height: 1; }
`;

export function createTooltipLayer() {
  let shown: ShadowRoot | null = null;

  function hideTooltip() {
    shown?.host.remove();
    shown = null;
  }
  return {
    hideTooltip,
    showTooltip({ title, lines, keys, theme, ...wish }: TooltipRequest) {
      hideTooltip();
      const text = make('div', {}, ...lines.map((line) => make('p', {}, line)));
      if (title) text.prepend(make('p', { class: 'title' }, title));
      const tooltip = make('div', { class: 'tooltip', role: 'tooltip' }, text);
      if (keys.length > 0) tooltip.append(make('div', { class: 'keys' }, ...keys.map((key) => make('kbd', {}, key))));
      shown = drawLayer({ theme }, STYLE);
      shown.append(tooltip);
      const own = { width: tooltip.offsetWidth, height: tooltip.offsetHeight };
      const { left, top } = resolveTooltipPlace(wish, own, { width: innerWidth, height: innerHeight });
      tooltip.style.translate = `${Math.round(left)}px ${Math.round(top)}px`;
    },
  };
}
