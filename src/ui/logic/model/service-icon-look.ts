// How the icon of a service is drawn: the user's own picture, the catalog's icon in colours that can be seen on the
// theme, or a letter.
import { contrastRatio, parseHexColor } from '../formatters/color';

import type { Theme } from '../theme/appearance';

const SURFACES: Record<Theme, { surface: string; foreground: string }> = {
  dark: { surface: '#1a1a24', foreground: '#f2f2f7' },
  light: { surface: '#ffffff', foreground: '#16161d' },
};
const LETTER_COLORS = ['#8b5cf6', '#6366f1', '#0ea5e9', '#06b6d4', '#10b981', '#f59e0b', '#ef4444', '#ec4899'] as const;
const MIN_CONTRAST = 2;
const MAX_CACHED_ICONS = 300;
const OWN_ICON = /^data:image\/(?:png|svg\+xml|webp|x-icon|vnd\.microsoft\.icon);base64,/;

export type ServiceIconFacts = {
  type: string;
  name: string;
  /** The user's own picture. */
  icon?: string | null;
  entry?: { icon: string; color: string } | undefined;
  theme: Theme;
};
export type ServiceIconLook =
  { kind: 'own' | 'catalog'; src: string } | { kind: 'letter'; letter: string; color: string };

/** A brand's black would not be seen on a dark theme, nor its yellow on a light one. */
export function visibleBrandColor(color: string, theme: Theme, minContrast = MIN_CONTRAST): string {
  const { surface, foreground } = SURFACES[theme];
  return parseHexColor(color) !== null && contrastRatio(color, surface) >= minContrast ? color : foreground;
}

export function resolveServiceIconLook({ type, name, icon, entry, theme }: ServiceIconFacts): ServiceIconLook {
  if (icon && OWN_ICON.test(icon)) return { kind: 'own', src: icon };
  if (!entry?.icon) {
    const [first = '?'] = name.trim();
    return { kind: 'letter', letter: first.toUpperCase(), color: letterColor(name || type) };
  }
  const fill = visibleBrandColor(entry.color, theme);
  return { kind: 'catalog', src: recolouredIcon(entry.icon, fill, SURFACES[theme].foreground) };
}

function letterColor(text: string): string {
  let hash = 0;
  for (const character of text) hash = (hash * 31 + character.charCodeAt(0)) >>> 0;
  return LETTER_COLORS[hash % LETTER_COLORS.length] as string;
}

const icons = new Map<string, string>();

/** The catalog's drawing as an image address. `ink` stands in for "currentColor", which means nothing inside an image. */
export function recolouredIcon(svg: string, fill: string, ink: string): string {
  const key = `${fill}|${ink}\0${svg}`;
  const known = icons.get(key);
  if (known) return known;
  const address = `data:image/svg+xml;utf8,${encodeURIComponent(recolour(svg.trim(), inMarkup(fill), inMarkup(ink)))}`;
  if (icons.size >= MAX_CACHED_ICONS) icons.delete(icons.keys().next().value as string);
  icons.set(key, address);
  return address;
}

const inMarkup = (color: string) => color.replace(/["'<>&;]/g, '');

const OWN_PAINT = /\b(?:fill|stroke)\s*=\s*["'](?!none["'])|[\s"';](?:fill|stroke)\s*:/;

function recolour(svg: string, fill: string, ink: string): string {
  const hasPaint = OWN_PAINT.test(svg);
  return svg.replaceAll('currentColor', ink).replace(/<svg\b[^>]*/, (tag) => {
    const namespace = /\sxmlns\s*=/.test(tag) ? '' : ' xmlns="http://www.w3.org/2000/svg"';
    const paint = fill && !hasPaint ? ` fill="${fill}"` : '';
    return tag.replace('<svg', `<svg${namespace}${paint}`);
  });
}
