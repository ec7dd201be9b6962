// Draws the catalog's icons as SVG documents on a canvas of 24 by 24.
import { relativeLuminance } from '../../../shared/app/luminance';

export type DrawnIcon = { icon: string; color: string };
/** One brand of the glyph set: a path on the same canvas, and a colour without "#". */
export type BrandGlyph = { path: string; hex: string };
type Badge = { text: string; color: string };

const FONT = "Inter,'Segoe UI',system-ui,-apple-system,'Noto Sans',Arial,sans-serif";

const draw = (content: string) => `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24">${content}</svg>`;

/** A colour that would vanish on a dark or a light theme is left to whoever shows the icon. */
function glyphFill(color: string): string {
  const luminance = relativeLuminance(color);
  return luminance < 0.07 || luminance > 0.75 ? 'currentColor' : color;
}

type Lettering = { ground: string; weight: number; size: number };

function centredText(text: string, centre: number, { ground, weight, size }: Lettering): string {
  const ink = relativeLuminance(ground) > 0.45 ? '#111111' : '#FFFFFF';
  return `<text x="${centre}" y="${centre}" dy="0.36em" text-anchor="middle" font-family="${FONT}" font-weight="${weight}" font-size="${size}" fill="${ink}">${text}</text>`;
}

/** The brand's glyph, in its own colour or another. A badge marks a second product of the same brand. */
export function brandIcon(glyph: BrandGlyph, options: { color?: string; badge?: Badge } = {}): DrawnIcon {
  const { color = `#${glyph.hex.toLowerCase()}`, badge } = options;
  const path = `<path d="${glyph.path}" fill="${glyphFill(color)}"`;
  if (!badge) return { color, icon: draw(`${path}/>`) };
  const size = badge.text.length === 1 ? 6.6 : 5.2;
  const disc = `<circle cx="18.5" cy="18.5" r="5.5" fill="${badge.color}"/>`;
  const text = centredText(badge.text, 18.5, { ground: badge.color, weight: 800, size });
  return { color, icon: draw(`${path} transform="scale(0.84)"/>${disc}${text}`) };
}

/** A tile with one to three letters, for brands without a glyph. */
export function letterIcon(letters: string, color: string): DrawnIcon {
  const size = [13, 10.5, 8.2][letters.length - 1] ?? 8.2;
  const tile = `<rect width="24" height="24" rx="6" fill="${color}"/>`;
  return { color, icon: draw(tile + centredText(letters, 12, { ground: color, weight: 700, size })) };
}

export function calendarIcon(color: string): DrawnIcon {
  const days = [
    [7, 11.5],
    [10.5, 11.5],
    [14, 11.5],
    [7, 15.2],
    [10.5, 15.2],
  ];
  const content = [
    `<rect x="2.5" y="4" width="19" height="17.5" rx="3" fill="${color}"/>`,
    '<rect x="4.5" y="9" width="15" height="10.5" rx="1.5" fill="#FFFFFF"/>',
    `<path d="M7.5 2.5v3M16.5 2.5v3" fill="none" stroke="${color}" stroke-width="2" stroke-linecap="round"/>`,
    ...days.map(([x, y]) => `<rect x="${x}" y="${y}" width="3" height="2.5" rx="0.6" fill="${color}"/>`),
  ];
  return { color, icon: draw(content.join('')) };
}

export function globeIcon(color: string): DrawnIcon {
  const lines = 'M3 12h18M12 3c4.8 5.2 4.8 12.8 0 18c-4.8-5.2-4.8-12.8 0-18z';
  const content = `<g fill="none" stroke="${color}" stroke-width="1.8" stroke-linecap="round" stroke-linejoin="round"><circle cx="12" cy="12" r="9"/><path d="${lines}"/></g>`;
  return { color, icon: draw(content) };
}
